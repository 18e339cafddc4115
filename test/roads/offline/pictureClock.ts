// Reads the clock in the corner of the school's videos. It shows which second of the video is really on the screen.
import { areas } from '@school/media/videos';

/** The pixels of the two digits of the seconds: first the tens, then the ones. */
type Digits = [number[], number[]];

/** Runs in the page. A canvas with the course-ware works like the whole video, since both have the same corner. */
function digitsOf(source: CanvasImageSource, right: number, bottom: number): number[][] {
  const context = new OffscreenCanvas(20, 36).getContext('2d', { willReadFrequently: true })!;
  return [right - 40, right - 20].map((x) => {
    context.drawImage(source, x, bottom - 32, 20, 36, 0, 0, 20, 36);
    return [...context.getImageData(0, 0, 20, 36).data.filter((_, index) => index % 4 === 1)];
  });
}

/** Runs in the page. Uses a plain video element to find out what each of these seconds looks like. */
async function samplesOf(address: string, seconds: number[], read: (video: HTMLVideoElement) => unknown) {
  const video = Object.assign(document.createElement('video'), { src: address, muted: true });
  const next = (name: string) => new Promise((done) => video.addEventListener(name, done, { once: true }));
  await next('loadeddata');
  const samples = [];
  for (const second of seconds) {
    const shown = new Promise((done) => video.requestVideoFrameCallback(done));
    video.currentTime = second + 0.4;
    await Promise.all([next('seeked'), shown]);
    samples.push(read(video));
  }
  video.removeAttribute('src');
  video.load();
  return samples;
}

const MARGIN = 36;
const corner = [areas.courseware.width - MARGIN, areas.courseware.height - MARGIN];
const reader = `((source) => (${String(digitsOf)})(source, ${corner.join()}))`;
/** These seconds together show every digit in both places. */
const TENS = [0, 10, 20, 30, 40, 50];
const ONES = [0, 1, 2, 3, 4, 5, 6, 7, 8, 9];

function nearest(digit: number[], samples: number[][]): number {
  const distances = samples.map((sample) => sample.reduce((sum, value, at) => sum + Math.abs(value - digit[at]), 0));
  const least = Math.min(...distances);
  if (least / digit.length > 20) throw new Error('the picture shows no clock');
  return distances.indexOf(least);
}

type Run = (code: string) => Promise<unknown>;

export class PictureClock {
  private constructor(private readonly samples: Digits[]) {}

  /** Learns the digits from a video with the same length and colours, in a page that may load that video. */
  static async learn(run: Run, address: string, length = 60): Promise<PictureClock> {
    const seconds = [...ONES, ...TENS.filter((ten) => ten < length)];
    const code = `(${String(samplesOf)})(...${JSON.stringify([address, seconds])}, ${reader})`;
    return new PictureClock((await run(code)) as Digits[]);
  }

  /** Returns the second that the canvas or video shows. */
  async read(run: Run, selector: string): Promise<number> {
    const [tens, ones] = (await run(`${reader}(document.querySelector('${selector}'))`)) as Digits;
    const ofOnes = this.samples.slice(0, ONES.length).map(([, digit]) => digit);
    const ofTens = this.samples.slice(ONES.length).map(([digit]) => digit);
    return 10 * nearest(tens, ofTens) + nearest(ones, ofOnes);
  }
}
