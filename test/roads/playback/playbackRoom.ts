// The player of recorded lessons, as a pupil uses it.
import type { Rect } from '@/shell';
import type { Client } from '@test/support/client';
import type { WindowInfo } from '@test/support/control';
import { patience } from '@test/support/home';
import { Person } from '@test/support/person';

export class PlaybackRoom extends Person {
  private constructor(
    readonly app: Client,
    readonly window: WindowInfo,
  ) {
    super(app, window.pageId, patience);
  }

  /** The room that somebody has asked for, once it has drawn itself. */
  static find(client: Client): Promise<PlaybackRoom> {
    return client.waitFor(async () => {
      const window = (await client.windows()).find(({ url }) => /\/videoplayer(_tss)?(\.html)?\?/.test(url));
      const isDrawn = window && (await client.run(window.pageId, `Boolean(document.querySelector('time'))`));
      return isDrawn ? new PlaybackRoom(client, window) : null;
    }, patience);
  }

  run = (code: string): Promise<unknown> => this.app.do('run', { page: this.window.pageId, code }, patience);

  press = (key: string): Promise<unknown> => this.app.press(this.window.pageId, key);

  placeOf = async (selector: string): Promise<Rect> =>
    (await this.run(`document.querySelector('${selector}').getBoundingClientRect().toJSON()`)) as Rect;
}
