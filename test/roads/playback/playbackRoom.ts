// Uses the player of recorded lessons as a pupil would.
import type { Rect } from '@/shell';
import { type VideoName, videos } from '@school/media/videos';
import type { Client } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { patience } from '@test/support/home';
import { Person } from '@test/support/person';
import { PictureClock } from '../offline/pictureClock';

const VIDEO = '#listener video';
const clocks = new Map<VideoName, PictureClock>();

export class PlaybackRoom extends Person {
  private constructor(
    private readonly app: Client,
    readonly window: WindowInfo,
    /** When the lesson was opened, or last sent to another place. */
    private sentAt: number,
  ) {
    super(app, window.pageId, patience);
  }

  /** Waits until the room has been opened and fills the screen. Before that, clicks in it can get lost. */
  static find(client: Client): Promise<PlaybackRoom> {
    const openedAt = performance.now();
    return client.waitFor(async () => {
      const isRoom = /\/(local_)?videoplayer(_tss)?(\.html)?\?/;
      const window = (await client.windows()).find(({ url, visible }) => visible && isRoom.test(url));
      const isWhole = `innerWidth >= screen.availWidth && Boolean(document.querySelector('time'))`;
      const isDrawn = window && (await client.run(window.pageId, isWhole));
      return isDrawn ? new PlaybackRoom(client, window, openedAt) : null;
    }, patience);
  }

  run = (code: string): Promise<unknown> => this.app.do('run', { page: this.window.pageId, code }, patience);

  press = (key: string): Promise<unknown> => this.app.press(this.window.pageId, key);

  placeOf = async (selector: string): Promise<Rect> =>
    (await this.run(`document.querySelector('${selector}').getBoundingClientRect().toJSON()`)) as Rect;

  /** The position that the bar shows, in seconds. */
  async counter(): Promise<number> {
    const [minutes, seconds] = String(await this.run(`document.querySelector('time').textContent`)).split(/[:/]/);
    return 60 * Number(minutes) + Number(seconds);
  }

  /**
   * Waits until the video's picture and the bar are both at this second, or a few after it. The lesson plays on while a
   * busy machine gets here, so that time is added.
   */
  async shows(video: VideoName, second: number, slack = 5): Promise<void> {
    await this.app.waitFor(() => this.run(`document.querySelector('${VIDEO}')?.readyState > 2`), patience);
    let clock = clocks.get(video);
    if (!clock) {
      const address = String(await this.run(`document.querySelector('${VIDEO}').currentSrc`));
      clocks.set(video, (clock = await PictureClock.learn(this.run, address, videos[video].seconds)));
    }
    await this.app.waitFor(async () => {
      const both = [await clock.read(this.run, VIDEO), await this.counter()];
      const latest = second + slack + (performance.now() - this.sentAt) / 1000;
      const isThere = both.every((one) => one >= second && one <= latest);
      if (isThere && Math.abs(both[0] - both[1]) < 4) return true;
      throw new Error(`picture and counter are at ${both.join(' and ')}, not at ${second}`);
    }, patience);
  }

  /** Seeks by a click at a share of the bar's width. */
  async seeks(share: number): Promise<void> {
    const bar = await this.app.waitFor(async () => {
      // In full screen, the bar appears when the mouse moves.
      await this.app.do('mouse', { window: this.window.id, x: 300 + Math.random() * 300, y: 300, type: 'move' });
      const isThere = `document.querySelector('.bars:not(.hidden)')?.getAnimations().length === 0`;
      return (await this.run(isThere)) ? this.placeOf('.vod-line') : null;
    });
    this.sentAt = performance.now();
    await this.app.click(this.window.id, bar.x + share * bar.width, bar.y + bar.height / 2);
  }

  /** Loads the lesson again. For some seconds after each time, the button does nothing. */
  async refreshes(): Promise<void> {
    const video = `document.querySelector('${VIDEO}')`;
    await this.run(`window.oldVideo = ${video}; 0`);
    await this.app.waitFor(async () => {
      await this.clicks('刷新');
      return this.run(`${video} !== oldVideo`);
    }, patience);
  }

  async pauses(): Promise<void> {
    await this.clicks('暂停');
    await this.app.waitFor(() => this.run(`document.querySelector('${VIDEO}').paused`), patience);
  }

  /** Stops the video at a share of its length. It stays there, however long the next steps take on a busy machine. */
  async stopsAt(video: VideoName, share: number): Promise<void> {
    const { seconds } = videos[video];
    await this.shows(video, 0, seconds);
    await this.pauses();
    await this.seeks(share);
    await this.shows(video, Math.floor(share * seconds));
  }

  async leaves(): Promise<void> {
    // While the window leaves the full screen, it may lose a click. If it got the click, it soon asks for confirmation.
    const impatient = new Person(this.app, this.window.pageId, 1000);
    await this.app.waitFor(async () => {
      if ((await this.reads()).includes('确定要离开教室吗？')) return true;
      await impatient.clicks('离开教室');
    }, patience);
    await this.clicks('离开');
  }
}
