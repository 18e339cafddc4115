// The picture and the time of a mark, and the upload of the picture. Each of them takes a while, and none is
// waited for endlessly.
import { pull } from 'lodash-es';
import { withNumbers } from '@/enum/answers';
import { KCefClient } from '../base/guard';
import type { UploadedPicture } from './marks';

/** Where the picture and the time come from: a player, or in class the window itself. */
export interface CaptureSource {
  /** Puts the seconds since the lesson's start into the page's storage, as `signTime`. */
  getUtcTime(lessonStartTime: number): unknown;
  getImgDir?(): void;
  /** Writes the current frame to a file. May return a promise that settles when the file is written or has failed. */
  snipping?(path: string): unknown;
  /** Writes a picture of the element; the client reports the path. */
  shotScreen?(selector: string): void;
}

const LONGEST_WAIT_MS = 5000;
/** Longer than the client tries to upload. */
const LONGEST_UPLOAD_MS = 12_000;
/** How long a source without a promise needs to write its picture. */
const USUAL_WAIT_MS = 500;

const pause = (ms: number): Promise<void> => new Promise((done) => setTimeout(done, ms));

function within<Result>(ms: number, work: Promise<Result>): Promise<Result> {
  const late = pause(ms).then(() => Promise.reject(new Error(`Nothing within ${ms} ms`)));
  return Promise.race([work, late]);
}

/** The client's answers do not say to which request they belong, but they come in the order of the requests. */
function answersOf<Answer>(name: 'RetUpload' | 'RetScreenShot', longestMs: number) {
  const waiting: ((answer: Answer) => void)[] = [];
  KCefClient.addEventListener(name, (answer) => waiting.shift()?.(answer as Answer));
  return (): Promise<Answer> => {
    let take: (answer: Answer) => void;
    const answer = new Promise<Answer>((done) => waiting.push((take = done)));
    // A request that has timed out must not take the answer to the next one.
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

/** With a selector the picture shows that element, otherwise the player's frame. */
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
  const response = JSON.parse(strResponse) as { errNo?: number; data?: UploadedPicture };
  const { errNo } = withNumbers(response);
  // The mark returns this record to the school as it was sent.
  const { data } = response;
  if (errNo || !data) throw new Error(`The school does not take the picture: ${errNo}`);
  return data;
}
