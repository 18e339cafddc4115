import { setTimeout as pause } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { BrowserGone, type Pipe } from '../browser/pipe';
import type { Shell } from '../inBrowser/shell';
import { TargetWatch } from './targetWatch';

export type WindowState = NonNullable<Protocol.Browser.Bounds['windowState']>;

/** The browser's own window around a document. */
export interface BrowserWindow {
  windowId: number;
  targetId: string;
  state: WindowState;
  /** It was maximised when it was minimised or became full screen, and so it comes back. */
  wasMaximized?: boolean;
  /** Gives it an outer size and place while it is minimised, as soon as its document is there. */
  lay?: (...place: Parameters<Shell['lay']>) => void;
}

export class NoWindow extends Error {}

const LAUNCH_MS = 20_000;

export interface OpeningSteps {
  /** The browser's window is there. */
  launched(window: BrowserWindow): void;
  /** Its document can be spoken to. */
  attached(session: string): void;
}

/** The document of one window, opened as a launch of the installed app, and the calls to the functions in it. */
export class ShellDocument {
  /** The browser has lost the window, or the client has closed it: it serves no other. */
  isUnwanted = false;
  private isLost = false;
  private functions = '';

  private constructor(
    private readonly pipe: Pipe,
    readonly window: BrowserWindow,
    readonly targetId: string,
    readonly session: string,
    /** Ends when the browser has no such document any more: its process has ended, or its window has been closed. */
    readonly lost: Promise<void>,
  ) {
    void lost.then(() => {
      this.isUnwanted = this.isLost = true;
      // A crashed document leaves unanswered what it is asked.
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
    const found = pipe.send('Browser.getWindowForTarget', { targetId: tabId }).then(({ windowId }) => {
      const window: BrowserWindow = { windowId, targetId: tabId, state: 'normal' };
      // Elsewhere the system itself shows how a window grows to its place.
      if (process.platform === 'linux') {
        window.lay = (...place) => void loaded.then((document) => document.call('lay', ...place)).catch(() => {});
      }
      steps.launched(window);
      return window;
    });
    // Whoever waits for it may have failed before.
    found.catch(() => {});
    const { sessionId: tab } = await pipe.send('Target.attachToTarget', { targetId: tabId, flatten: true });
    // The tab's page is its one child, announced to the tab's session: as a page first, as an app once it has loaded.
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
    // Nobody is there yet whom a person who closes the window could be made to wait for.
    const letClose = pipe.on('Page.javascriptDialogOpening', (_, session) => {
      if (session === sessionId) pipe.tell('Page.handleJavaScriptDialog', { accept: true }, session);
    });
    steps.attached(sessionId);
    const [window] = await Promise.all([
      found,
      pipe.send('Page.enable', {}, sessionId),
      pipe.send('Runtime.enable', undefined, sessionId),
      pipe.send('Runtime.addBinding', { name: 'shellToHost' }, sessionId),
    ]);
    const document = new ShellDocument(pipe, window, targetId, sessionId, watch.lost);
    await document.whenLoaded().finally(letClose);
    hasLoaded(document);
    return document;
  }

  private static async launch(pipe: Pipe, manifestId: string): Promise<string> {
    // Right after its start the browser does not know its apps yet. To one that it has lost it never answers.
    const late = pause(LAUNCH_MS, null, { ref: false });
    const until = Date.now() + LAUNCH_MS;
    for (;;) {
      try {
        const answer = await Promise.race([pipe.send('PWA.launch', { manifestId }), late]);
        if (!answer) throw new NoWindow('The browser opens no window. Please start the client again.');
        return answer.targetId;
      } catch (error) {
        if (Date.now() >= until) throw error;
        await pause(15);
      }
    }
  }

  private async whenLoaded(): Promise<void> {
    const expression = 'document.readyState === "complete" && shell';
    const until = Date.now() + 15_000;
    while (Date.now() < until && !this.isLost) {
      // With a gesture: only then does the browser ask before it closes the window.
      const answer = await this.pipe
        .send('Runtime.evaluate', { expression, userGesture: true }, this.session)
        .catch(() => null);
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
        userGesture: true,
      },
      this.session,
    );
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value as Awaited<ReturnType<Shell[Name]>>;
  }
}
