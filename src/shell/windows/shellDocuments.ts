import type { Pipe } from '../browser/pipe';
import { refusedBy } from '../browser/policies';
import type { Displays } from '../system/displays';
import type { Frames, SpareFrame } from './frames';
import { NoWindow, ShellDocument } from './shellDocument';
import type { BrowserWindow } from './shellDocument';

interface Spare {
  document: ShellDocument;
  /** Resolves when the window that had the document has made its last change to it. */
  letGo(): Promise<void>;
  frame?: SpareFrame;
}

/** What a new window begins with. */
export interface Beginning {
  document: ShellDocument;
  /** A frame for the window's page, if one was made ahead. */
  frame?: SpareFrame;
}

/** Mostly one window closes before the next one opens, but a room may have its loading page in a second window. */
const MOST_SPARES = 2;

/**
 * The documents of the windows. A new app window takes time, and the browser never frees all the memory of a closed
 * one. So the document of a closed window stays, minimised, for the next window, and is given a frame for that window's
 * page in advance.
 */
export class ShellDocuments {
  private readonly spares: Spare[] = [];

  constructor(
    private readonly pipe: Pipe,
    private readonly frames: Pick<Frames, 'prepare' | 'lead'>,
    /** The document's origin, for which new windows wait. It never comes once the client is ending. */
    private readonly origin: () => Promise<string>,
    private readonly displays: Displays,
    /** The browser has opened a window. */
    private readonly opened: () => void,
    /** The browser opens no window at all. */
    private readonly cannotOpen: (error: Error) => void,
  ) {
    const lost = ({ targetId }: { targetId: string }): void => {
      const at = this.spares.findIndex(({ document }) => document.targetId === targetId);
      if (at >= 0) this.spares.splice(at, 1)[0].document.close();
    };
    pipe.on('Target.targetDestroyed', lost);
    pipe.on('Target.targetCrashed', lost);
  }

  private launch(origin: string, launched: (window: BrowserWindow) => void): Promise<ShellDocument> {
    const { pipe, displays } = this;
    const attached = (session: string): void => void displays.read(pipe, session).catch(() => {});
    const document = ShellDocument.open(pipe, origin, { launched, attached });
    document
      .then(this.opened)
      .catch((error: Error) => (error instanceof NoWindow || refusedBy(error)) && this.cannotOpen(error));
    return document;
  }

  /** Says where the page of the next window will be. */
  expect(address: string): void {
    const [spare] = this.spares;
    if (spare?.frame) this.frames.lead(spare.document, spare.frame, address);
  }

  /**
   * Opens the document for a new window. `placed` gets the browser's window while the document still loads, so that
   * nobody sees the window in a wrong place.
   */
  async open(placed: (window: BrowserWindow) => void): Promise<Beginning> {
    const { pipe, displays } = this;
    const origin = await this.origin();
    // The first window waits until the size of the display is known.
    const launched = (window: BrowserWindow): void => void displays.known.then(() => placed(window));
    const spare = this.spares.shift();
    await spare?.letGo();
    if (!spare || spare.document.isUnwanted) return { document: await this.launch(origin, launched) };
    const { document, frame } = spare;
    void displays.read(pipe, document.session).catch(() => {});
    placed(document.window);
    return { document, frame };
  }

  /**
   * Keeps the document for the next window, or closes it. The browser crashes if a window closes while a frame in it is
   * being made. On a busy machine that can take any time, so "clear" has no time limit.
   */
  async giveBack(document: ShellDocument, letGo: () => Promise<void>): Promise<void> {
    const isClear = await document.call('clear').then(
      () => true,
      () => false,
    );
    if (!isClear || this.spares.length >= MOST_SPARES || document.isUnwanted) return document.close();
    const spare: Spare = { document, letGo };
    this.spares.push(spare);
    // While the client ends `origin` never resolves, and no frame is made.
    void this.origin().then(() => {
      if (this.spares.includes(spare)) spare.frame = this.frames.prepare(document);
    });
  }
}
