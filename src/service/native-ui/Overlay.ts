import { join } from 'node:path';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { STATIC_PATH } from '@/config/paths';
import { studentAppConfig } from '@/config/studentAppConfig';
import { type DialogRequest, type ToastRequest, UITYPE } from '@/enum/clientUI';
import type { HostView, HostWindow, Rect } from '@/shell';
import { hub, type RoomWindow } from './hub';

/** The folder of each kind of page among the client's own, and the function that fills it. */
const pages = {
  ui_toaster: { kind: UITYPE.TOAST, run: 'runToast', onlyShows: true },
  ui_dialog: { kind: UITYPE.DIALOG, run: 'runDialog', onlyShows: false },
  ui_dialog_default: { kind: UITYPE.DIALOG, run: 'runDialog', onlyShows: false },
} as const;

type PageName = keyof typeof pages;

/** A view straight on a window, with one of the client's own pages in it. */
export class Overlay {
  private readonly atEnd: (() => void)[] = [];
  private hasEnded = false;
  private key: string | undefined;

  private constructor(
    private readonly view: HostView,
    private readonly name: PageName,
    private readonly loading: Promise<void>,
  ) {}

  /** Out of sight until it is shown. One that fails or crashes is taken away: nobody could click it off the room. */
  static load(window: HostWindow, name: PageName): Overlay {
    const view = window.createView({
      ...pageScripts('clientui'),
      userAgent: studentAppConfig._getUserAgent(),
      isClickedThrough: pages[name].onlyShows,
    });
    const loading = view.page.loadFile(join(STATIC_PATH, 'clientUI', name, 'index.html'));
    const overlay = new Overlay(view, name, loading);
    loading.catch((error: Error) => overlay.end(error));
    view.page.once('gone', () => overlay.end());
    view.page.once('destroyed', () => overlay.end());
    return overlay;
  }

  get id(): number {
    return this.view.page.id;
  }

  /** Its opener knows its id once it is filled, and the key of its request from the beginning. */
  isNamed = (name: unknown): boolean => name === this.id || (name !== undefined && name === this.key);

  /** Lays it on top and has the page's function fill it. */
  async show(request: ToastRequest | DialogRequest, bounds: Rect, room: RoomWindow): Promise<void> {
    const { kind, run, onlyShows } = pages[this.name];
    const { page, window } = this.view;
    this.key = request.key;
    try {
      this.place(bounds);
      hub.create(room, this.view, kind);
      // While a page comes into a frame that is in sight, the browser loses clicks there, even those that go through it.
      await this.loading;
      window.attach(this.view);
      await page.run(`${run}(${JSON.stringify(request)})`);
      if (this.hasEnded) throw new Error('ended before it was shown');
      if (!onlyShows) page.focus();
    } catch (error) {
      this.end(error as Error);
      throw error;
    }
  }

  place(bounds: Rect): void {
    this.view.setBounds(bounds);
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
