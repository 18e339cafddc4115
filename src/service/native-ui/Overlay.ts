import { join } from 'node:path';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { STATIC_PATH } from '@/config/paths';
import { studentAppConfig } from '@/config/studentAppConfig';
import { type DialogRequest, type ToastRequest, UITYPE } from '@/enum/clientUI';
import type { HostView, HostWindow, Rect } from '@/shell';
import { hub, type RoomWindow } from './hub';

/** The client's pages for toasts and dialogs, by their folders. `run` is the function in the page that fills it. */
const pages = {
  ui_toaster: { kind: UITYPE.TOAST, run: 'runToast', onlyShows: true },
  ui_dialog: { kind: UITYPE.DIALOG, run: 'runDialog', onlyShows: false },
  ui_dialog_default: { kind: UITYPE.DIALOG, run: 'runDialog', onlyShows: false },
} as const;

type PageName = keyof typeof pages;

/** A toast or dialog: a view with one of the client's own pages, laid directly on a window. */
export class Overlay {
  private readonly atEnd: (() => void)[] = [];
  private hasEnded = false;
  private key: string | undefined;

  private constructor(
    private readonly view: HostView,
    private readonly name: PageName,
    private readonly loading: Promise<void>,
  ) {}

  /** Loads the page out of sight. If the page fails or crashes, the view is removed, because nobody could close it. */
  static load(window: HostWindow, name: PageName): Overlay {
    const view = window.createView({
      ...pageScripts('clientui'),
      userAgent: studentAppConfig._getUserAgent(),
      isClickedThrough: pages[name].onlyShows,
      beginsLocal: true,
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

  /** The opener may name the overlay by its id, known once the page is filled, or by the key of its own request. */
  isNamed = (name: unknown): boolean => name === this.id || (name !== undefined && name === this.key);

  /** Lays the view on top of all others and lets the page fill itself. */
  async show(request: ToastRequest | DialogRequest, bounds: Rect, room: RoomWindow): Promise<void> {
    const { kind, run, onlyShows } = pages[this.name];
    const { page, window } = this.view;
    this.key = request.key;
    try {
      this.place(bounds);
      hub.create(room, this.view, kind);
      // While a visible view loads its page, the browser loses clicks there, even those that should go through it.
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

  /** Does this work when the overlay ends, for whatever reason. */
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
