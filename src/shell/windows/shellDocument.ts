import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { HANGS_AFTER_MS } from '../browser/patience';
import { BrowserGone, type Pipe } from '../browser/pipe';
import { NoFrames } from '../browser/policies';
import type { Shell } from '../inBrowser/shell';

export type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>;

/** The browser's own window around a document. */
export interface BrowserWindow {
  windowId: number;
  targetId: string;
  state: WindowState;
  /** The window may come back maximised, as it was before it was minimised or became full screen. */
  wasMaximized?: boolean;
  /** Gives the minimised window an outer size and place, as soon as its document is ready. */
  lay?: (...place: Parameters<Shell['lay']>) => Promise<void>;
}

export class NoWindow extends Error {}

export interface OpeningSteps {
  /** The browser's window exists. */
  launched(window: BrowserWindow): void;
  /** The window's document can get commands. */
  attached(session: string): void;
}

/**
 * Tells when the browser loses a window, because its process has ended or a person has closed it. That can happen at
 * any moment, even before it is known which of the browser's targets belong to the window.
 */
class TargetWatch {
  /** Resolves when one of the targets is lost. */
  readonly lost: Promise<void>;
  end!: () => void;
  private readonly own = new Set<string>();
  private readonly early = new Set<string>();

  constructor(pipe: Pipe) {
    this.lost = new Promise((done) => (this.end = done));
    const hear = ({ targetId }: { targetId: string }): void => {
      if (this.own.has(targetId)) this.end();
      else this.early.add(targetId);
    };
    const notices = [pipe.on('Target.targetCrashed', hear), pipe.on('Target.targetDestroyed', hear)];
    void this.lost.then(() => notices.forEach((off) => off()));
  }

  add(...targetIds: string[]): void {
    for (const id of targetIds) {
      this.own.add(id);
      if (this.early.has(id)) this.end();
    }
  }
}

/** The document of one window, opened as a launch of the installed app, and the calls to its functions. */
export class ShellDocument {
  /** The browser has lost the window or the client has closed it, so no other window can use this document. */
  isUnwanted = false;
  private isLost = false;
  private functions = '';

  private constructor(
    private readonly pipe: Pipe,
    readonly window: BrowserWindow,
    readonly targetId: string,
    readonly session: string,
    /** Resolves when the document is gone: its process has ended, or its window has been closed. */
    readonly lost: Promise<void>,
  ) {
    void lost.then(() => {
      this.isUnwanted = this.isLost = true;
      // A crashed document never answers the calls that wait for it.
      pipe.endSession(session);
    });
  }

  static async open(pipe: Pipe, origin: string, steps: OpeningSteps): Promise<ShellDocument> {
    const watch = new TargetWatch(pipe);
    let tabId: string | undefined;
    try {
      tabId = await this.launch(pipe, `${origin}/`);
      watch.add(tabId);
      const lost = watch.lost.then(() => {
        throw new BrowserGone('The window has gone while it opened.');
      });
      return await Promise.race([this.prepare(pipe, tabId, watch, steps), lost]);
    } catch (error) {
      watch.end();
      if (tabId) pipe.tell('Target.closeTarget', { targetId: tabId });
      throw error;
    }
  }

  private static async prepare(
    pipe: Pipe,
    tabId: string,
    watch: TargetWatch,
    steps: OpeningSteps,
  ): Promise<ShellDocument> {
    let hasLoaded = (_: ShellDocument): void => {};
    const loaded = new Promise<ShellDocument>((done) => (hasLoaded = done));
    const found = pipe.send('Browser.getWindowForTarget', { targetId: tabId }).then(({ windowId, bounds }) => {
      // The browser opens a window maximised if another one is. The desktop may not have told it so yet.
      const state = bounds.windowState ?? 'normal';
      const window: BrowserWindow = { windowId, targetId: tabId, state, wasMaximized: true };
      // On other systems a window is seen to grow to its place in any case.
      if (process.platform === 'linux') {
        window.lay = (...place) => loaded.then((document) => document.call('lay', ...place)).catch(() => {});
      }
      steps.launched(window);
      return window;
    });
    // If another step fails first, nobody is left to handle a failure of this one.
    found.catch(() => {});
    const { sessionId: tab } = await pipe.send('Target.attachToTarget', { targetId: tabId, flatten: true });
    // The tab's only child is its page, announced to the tab's session: first as a page, and once loaded as an app.
    const child = new Promise<{ sessionId: string; targetId: string }>((done) => {
      const off = pipe.on('Target.attachedToTarget', ({ sessionId, targetInfo }, parent) => {
        if (parent !== tab) return;
        off();
        done({ sessionId, targetId: targetInfo.targetId });
      });
    });
    await pipe.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: false, flatten: true }, tab);
    const { sessionId, targetId } = await child;
    watch.add(targetId);
    steps.attached(sessionId);
    const [window] = await Promise.all([
      found,
      pipe.send('Page.enable', {}, sessionId),
      pipe.send('Runtime.enable', undefined, sessionId),
      pipe.send('Runtime.addBinding', { name: 'shellToHost' }, sessionId),
    ]);
    const document = new ShellDocument(pipe, window, targetId, sessionId, watch.lost);
    await document.whenLoaded();
    hasLoaded(document);
    return document;
  }

  private static async launch(pipe: Pipe, manifestId: string): Promise<string> {
    // Right after its start the browser does not know its apps and refuses. If it has lost the app, it never answers.
    const late = pause(HANGS_AFTER_MS, null, { ref: false });
    const until = performance.now() + HANGS_AFTER_MS;
    for (;;) {
      try {
        const answer = await Promise.race([pipe.send('PWA.launch', { manifestId }), late]);
        if (!answer) throw new NoWindow('The browser opens no window. Please start the client again.');
        return answer.targetId;
      } catch (error) {
        if (performance.now() >= until) throw error;
        await pause(15);
      }
    }
  }

  private async whenLoaded(): Promise<void> {
    // The blank document that comes first knows neither `shell` nor frames.
    const itself = 'shell && "request" in document.createElement("controlledframe") ? shell : "no frames"';
    const expression = `document.readyState === "complete" && (${itself})`;
    const until = performance.now() + HANGS_AFTER_MS;
    while (performance.now() < until && !this.isLost) {
      const answer = await this.pipe.send('Runtime.evaluate', { expression }, this.session).catch(() => null);
      if (answer?.result.value === 'no frames')
        throw new NoFrames('The browser shows no pages in the client’s windows.');
      if (answer?.result.objectId && !answer.exceptionDetails) {
        this.functions = answer.result.objectId;
        return;
      }
      await pause(5);
    }
    throw new Error('The window’s document did not load.');
  }

  close(): void {
    this.isUnwanted = true;
    this.pipe.tell('Target.closeTarget', { targetId: this.window.targetId });
  }

  async call<Name extends keyof Shell>(
    name: Name,
    ...args: Parameters<Shell[Name]>
  ): Promise<Awaited<ReturnType<Shell[Name]>>> {
    if (this.isLost) throw new BrowserGone(`${name}: the window is gone`);
    const { result, exceptionDetails } = await this.pipe.send(
      'Runtime.callFunctionOn',
      {
        functionDeclaration: 'function (name, args) { return this[name](...args); }',
        objectId: this.functions,
        arguments: [{ value: name }, { value: args }],
        returnByValue: true,
        awaitPromise: true,
        // After the first gesture the browser asks before it closes the window. Until then the window has no pages that
        // would have to end first, and the person may close it at once.
        userGesture: true,
      },
      this.session,
    );
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value as Awaited<ReturnType<Shell[Name]>>;
  }
}
