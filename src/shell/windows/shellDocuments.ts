import type { Pipe } from '../browser/pipe';
import type { Displays } from '../system/displays';
import { NoWindow, ShellDocument } from './shellDocument';
import type { BrowserWindow } from './shellDocument';

interface Spare {
  document: ShellDocument;
  /** Ends when the window that had the document has no more say over it. */
  letGo(): Promise<void>;
}

/** Windows mostly come and go in turn, but a room may have its loading page in a second one. */
const MOST_SPARES = 2;

/**
 * The documents of the windows. The browser never gives back all that an app's window took, and needs its time for a new
 * one: so the document of a closed window stays, minimised, for the next.
 */
export class ShellDocuments {
  private readonly spares: Spare[] = [];

  constructor(
    private readonly pipe: Pipe,
    /** Windows wait for it: it comes with the browser, and no more once the client ends. */
    private readonly origin: () => Promise<string>,
    private readonly displays: Displays,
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

  /** The browser's window is told of while its document still loads: nobody shall see it in a wrong place. */
  async open(placed: (window: BrowserWindow) => void): Promise<ShellDocument> {
    const { pipe, displays } = this;
    const origin = await this.origin();
    const spare = this.spares.shift();
    const attached = (session: string): void => void displays.read(pipe, session).catch(() => {});
    await spare?.letGo();
    if (!spare || spare.document.isUnwanted) {
      const document = ShellDocument.open(pipe, origin, {
        // A first window learns how large the display is before it takes its place.
        launched: (window) => void displays.known.then(() => placed(window)),
        attached,
      });
      document.catch((error: Error) => error instanceof NoWindow && this.cannotOpen(error));
      return document;
    }
    attached(spare.document.session);
    placed(spare.document.window);
    return spare.document;
  }

  /** The browser dies of a window that closes while a frame in it is being made, and a busy machine takes any time. */
  async giveBack(document: ShellDocument, letGo: () => Promise<void>): Promise<void> {
    const isClear = await document.call('clear').then(
      () => true,
      () => false,
    );
    if (isClear && this.spares.length < MOST_SPARES && !document.isUnwanted) this.spares.push({ document, letGo });
    else document.close();
  }
}
