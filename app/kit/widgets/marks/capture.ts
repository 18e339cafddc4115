// The picture and the time of a mark, and how the picture gets to the school. None of them comes at once, and none is
// waited for without end.
import { pull } from 'lodash-es';
import { KCefClient } from '../base/guard';
import type { UploadedPicture } from './marks';

/** Where the picture and the time come from: a player, or in class the window itself. */
export interface CaptureSource {
  /** Puts the seconds since the lesson's start into the page's storage, as `signTime`. */
  getUtcTime(lessonStartTime: number): unknown;
  getImgDir?(): void;
  /** Writes the present frame. Whoever can tell when it is written, or that it is not, answers a promise. */
  snipping?(path: string): unknown;
  /** Writes what the element shows; the client tells where to. */
  shotScreen?(selector: string): void;
}

const LONGEST_WAIT_MS = 5000;
/** Longer than the client tries. */
const LONGEST_UPLOAD_MS = 12_000;
/** A source that cannot tell has written its picture by then. */
const USUAL_WAIT_MS = 500;

const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

function within<Result>(ms: number, work: Promise<Result>): Promise<Result> {
  const late = pause(ms).then(() => Promise.reject(new Error(`Nothing within ${ms} ms`)));
  return Promise.race([work, late]);
}

/** The client's answers carry no number. They come in the order of the requests. */
function answersOf<Answer>(name: 'RetUpload' | 'RetScreenShot', longestMs: number) {
  const waiting: ((answer: Answer) => void)[] = [];
  KCefClient.addEventListener(name, (answer) => waiting.shift()?.(answer as Answer));
  return (): Promise<Answer> => {
    let take: (answer: Answer) => void;
    const answer = new Promise<Answer>((done) => waiting.push((take = done)));
    // Whoever has given up must not get the answer to the next request.
    return within(longestMs, answer).finally(() => pull(waiting, take));
  };
}

const nextUpload = answersOf<{ strResponse?: string }>('RetUpload', LONGEST_UPLOAD_MS);
const nextShot = answersOf<{ isScreenShotSuccess: number; screenShotPath: string }>('RetScreenShot', LONGEST_WAIT_MS);

async function time(source: CaptureSource, lessonStartTime: number): Promise<number> {
  localStorage.removeItem('signTime');
  source.getUtcTime(lessonStartTime);
  for (let waited = 0; waited < LONGEST_WAIT_MS; waited += 50) {
    const told = parseInt(localStorage.getItem('signTime') ?? '');
    if (told >= 0) return told;
    await pause(50);
  }
  throw new Error('The player does not tell its time');
}

async function frame(source: CaptureSource): Promise<string> {
  const folder = localStorage.getItem('cachePath');
  if (!folder) throw new Error('The folder for pictures is not known');
  const path = `${folder}\\${Date.now()}.jpg`;
  const written = source.snipping?.(path);
  await (written instanceof Promise ? within(LONGEST_WAIT_MS, written) : pause(USUAL_WAIT_MS));
  return path;
}

async function shot(source: CaptureSource, selector: string): Promise<string> {
  const answer = nextShot();
  source.shotScreen?.(selector);
  const { isScreenShotSuccess, screenShotPath } = await answer;
  if (isScreenShotSuccess !== 0) throw new Error('The picture is not written');
  return screenShotPath;
}

export interface Capture {
  path: string;
  signtime: number;
}

/** With a selector, that element is shown in the picture, else the player's frame. */
export async function capture(source: CaptureSource, lessonStart: number, selector?: string): Promise<Capture> {
  const told = time(source, lessonStart);
  source.getImgDir?.();
  const [signtime, path] = await Promise.all([told, selector ? shot(source, selector) : frame(source)]);
  return { signtime, path };
}

export async function upload(path: string): Promise<UploadedPicture> {
  const answer = nextUpload();
  KCefClient.invokeMethod('StartUpload', path);
  const { strResponse = '' } = await answer;
  const { errNo, data } = JSON.parse(strResponse) as { errNo?: number; data?: UploadedPicture };
  if (errNo || !data) throw new Error(`The school does not take the picture: ${errNo}`);
  return data;
}
