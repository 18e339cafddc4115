// Uses the room of a downloaded mixed-room lesson as a pupil would.
import { localAddress } from '@/hybrid/sharedIPC/localAddress';
import type { Rect } from '@/shell';
import type { Client } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { patience } from '@test/support/home';
import { Person } from '@test/support/person';
import { PictureClock } from './pictureClock';

const PAGE = 'common_resource/mix-room-local/room.html';

let clock: PictureClock | undefined;

export class PlayerRoom extends Person {
  private constructor(
    private readonly app: Client,
    readonly window: WindowInfo,
    /** When the lesson was opened, or last sent to another place. */
    private sentAt: number,
  ) {
    super(app, window.pageId);
  }

  /** Opens a downloaded lesson from a page of the home window. */
  static async open(client: Client, homePage: number, uid: number, id: string): Promise<PlayerRoom> {
    const option = JSON.stringify({ offline: true, url: `file:///${PAGE}`, uid, id });
    await client.run(homePage, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(option)})`);
    return PlayerRoom.find(client);
  }

  /** Waits until the room has drawn its page and the loading page no longer covers it. */
  static find(client: Client): Promise<PlayerRoom> {
    const openedAt = performance.now();
    return client.waitFor(async () => {
      const windows = await client.windows();
      // The others are the home window and the room.
      if (windows.length > 2) return null;
      const window = windows.find(({ url, visible }) => visible && url.includes(PAGE));
      // Rooms are maximised. One that has just come into sight has a smaller page for a moment, and a click would miss.
      const code = `innerWidth === screen.availWidth && Boolean(document.querySelector('time'))`;
      const isDrawn = window && (await client.run(window.pageId, code));
      return isDrawn ? new PlayerRoom(client, window, openedAt) : null;
    }, patience);
  }

  run = (code: string): Promise<unknown> => this.app.do('run', { page: this.window.pageId, code }, patience);

  press(key: string): Promise<unknown> {
    this.sentAt = performance.now();
    return this.app.press(this.window.pageId, key);
  }

  /** The position that the bar shows, in seconds. */
  async counter(): Promise<number> {
    const [minutes, seconds] = String(await this.run(`document.querySelector('time').textContent`)).split(/[: ]/);
    return 60 * Number(minutes) + Number(seconds);
  }

  /** The position that the picture shows, in seconds. Only works for the school's mixed-room lesson. */
  async pictureClock(): Promise<number> {
    if (!clock) {
      const playlist = `ZI2Dodeve.invokeMethod.executeMethod('getDecodeM3U8Path', { path: ZI2Dodeve.extInfo.path })`;
      clock = await PictureClock.learn(this.run, localAddress(String(await this.run(playlist))));
    }
    return clock.read(this.run, '#lbp-player');
  }

  /**
   * Waits until the picture and the bar are both at this second, or a few after it. The lesson plays on while a busy
   * machine gets here, so that time is added.
   */
  async shows(second: number, slack = 4): Promise<void> {
    await this.app.waitFor(async () => {
      const both = [await this.pictureClock(), await this.counter()];
      const latest = second + slack + (performance.now() - this.sentAt) / 1000;
      const isThere = both.every((one) => one >= second && one <= latest);
      if (isThere && Math.abs(both[0] - both[1]) < 4) return true;
      throw new Error(`picture and counter are at ${both.join(' and ')}, not at ${second}`);
      // A player that stands still is helped on after 10 seconds, which must not be needed here.
    }, 8000);
  }

  /** Waits until the lesson plays. */
  async plays(): Promise<void> {
    const first = await this.app.waitFor(() => this.counter(), patience);
    await this.app.waitFor(async () => (await this.counter()) > first, patience);
  }

  placeOf = async (selector: string): Promise<Rect> =>
    (await this.run(`document.querySelector('${selector}').getBoundingClientRect().toJSON()`)) as Rect;

  /** Moves or clicks the mouse at a share of the bar's width. "down" keeps the button pressed. */
  async mouseOnBar(share: number, type: 'move' | 'down' | 'click'): Promise<void> {
    const { x, y, width, height } = await this.placeOf('.seek-line');
    if (type === 'click') this.sentAt = performance.now();
    await this.app.do('mouse', { window: this.window.id, x: x + share * width, y: y + height / 2, type });
  }

  /** Moves the mouse at the lower edge until the bar appears. */
  async callsBar(): Promise<void> {
    let x = 100;
    await this.app.waitFor(async () => {
      const y = Number(await this.run('innerHeight')) - 6;
      await this.app.do('mouse', { window: this.window.id, x: x++, y, type: 'move' });
      return this.run(
        `Boolean(document.querySelector('.controller:hover .bar:not(.hidden)')?.getAnimations().length === 0)`,
      );
    });
  }

  async seeks(share: number): Promise<void> {
    await this.callsBar();
    await this.mouseOnBar(share, 'click');
  }

  /** Leaves by the header's button and its dialog. */
  async leaves(): Promise<void> {
    await this.clicks('退出教室');
    await this.clicks('离开');
    await this.isGone();
  }

  async isGone(): Promise<void> {
    await this.app.waitFor(async () => (await this.app.windows()).every(({ id }) => id !== this.window.id), patience);
  }
}
