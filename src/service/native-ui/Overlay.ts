import { join } from 'node:path';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { STATIC_PATH } from '@/config/paths';
import { studentAppConfig } from '@/config/studentAppConfig';
import type { UITYPE } from '@/enum/clientUI';
import type { HostView, HostWindow, Rect } from '@/shell';
import { hub, type RoomWindow } from './hub';

interface OverlayOptions {
  kind: UITYPE;
  window: HostWindow;
  room: RoomWindow;
  bounds: Rect;
  /** Name of its page's folder among the client's own. */
  page: string;
}

/** A view straight on a window, with one of the client's own pages in it. */
export class Overlay {
  readonly id: number;
  private readonly view: HostView;
  private readonly atEnd: (() => void)[] = [];
  private hasEnded = false;

  constructor(private readonly options: OverlayOptions) {
    const { window, bounds } = options;
    this.view = window.createView({ ...pageScripts('clientui'), userAgent: studentAppConfig._getUserAgent(), bounds });
    this.id = this.view.page.id;
  }

  /** Has the page's function fill it. One that fails or crashes is taken away: nobody could click it off the room. */
  async show(run: 'runToast' | 'runDialog', request: object): Promise<void> {
    const { kind, window, room, page: folder } = this.options;
    const { page } = this.view;
    page.once('gone', () => this.end());
    page.once('destroyed', () => this.end());
    try {
      const loading = page.loadFile(join(STATIC_PATH, 'clientUI', folder, 'index.html'));
      hub.create(room, this.view, kind);
      window.attach(this.view);
      await loading;
      await page.run(`${run}(${JSON.stringify(request)})`);
      if (this.hasEnded) throw new Error('ended before it was shown');
      page.focus();
    } catch (error) {
      this.end(error as Error);
      throw error;
    }
  }

  /** However it ends. */
  whenEnded(work: () => void): void {
    this.atEnd.push(work);
  }

  end(error?: Error): void {
    if (this.hasEnded) return;
    this.hasEnded = true;
    hub.destroy(this.id, error);
    this.view.destroy();
    for (const work of this.atEnd) work();
  }
}
