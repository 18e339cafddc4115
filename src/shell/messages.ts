import { setTimeout as pause } from 'node:timers/promises';
import type { Pipe } from './browser/pipe';
import type { PageDocument } from './documents';
import { asError, complain } from './faults';
import { BINDING } from './inBrowser/protocol';
import type { FromPage } from './inBrowser/protocol';
import { pack, unpack } from './inBrowser/wire';
import type { Page } from './pages/page';
import { may } from './rights';
import type { Targets } from './targets';
import { Turns } from './turns';
import type { HostMessages, Sender, Unsubscribe } from './types';

type Listener = (sender: Sender, ...args: unknown[]) => void;
type Handler = (sender: Sender, ...args: unknown[]) => unknown;

/** How long the answer to a synchronous call is kept for a page that does not fetch it. */
const SYNC_LIMIT_MS = 20_000;

export class Messages implements HostMessages {
  private readonly listeners = new Map<string, Listener[]>();
  private readonly handlers = new Map<string, Handler>();
  private readonly syncHandlers = new Map<string, Handler>();
  /** Answers to synchronous calls, by the id of the call. The page stands still until it has fetched its answer. */
  private readonly answers = new Map<string, { frameId: string; text: Promise<string>; limit: NodeJS.Timeout }>();
  private readonly comers = new Map<string, () => void>();
  private readonly watched = new WeakMap<PageDocument, Promise<void>[]>();
  private readonly turns = new Turns<Page>();

  constructor(
    pipe: Pipe,
    private readonly targets: Targets,
    private readonly keysPressed: (keys: string) => void,
  ) {
    pipe.on('Runtime.bindingCalled', ({ name, payload, executionContextId }, session) => {
      if (name !== BINDING) return;
      const document = targets.documents.ofContext(session, executionContextId);
      // The browser says which document has sent the message. Documents without a messenger can only have forged it.
      if (!document || !targets.documents.hasMessenger(document)) return;
      // By the time that its turn comes, the frame may show another document.
      const sender = this.senderOf(document);
      this.turns.take(document.page, payload.length, () => this.take(document, sender, payload));
    });
  }

  on(channel: string, listener: Listener): Unsubscribe {
    this.listeners.set(channel, [...(this.listeners.get(channel) ?? []), listener]);
    return () => {
      const left = (this.listeners.get(channel) ?? []).filter((other) => other !== listener);
      this.listeners.set(channel, left);
    };
  }

  handle(channel: string, handler: Handler): Unsubscribe {
    return register(this.handlers, channel, handler);
  }

  handleSync(channel: string, handler: Handler): Unsubscribe {
    return register(this.syncHandlers, channel, handler);
  }

  /** Returns a list that gets each further request of the document. An entry resolves when its answer is on the way. */
  requestsOf(document: PageDocument): Promise<void>[] {
    const requests: Promise<void>[] = [];
    this.watched.set(document, requests);
    return requests;
  }

  /** Resolves when all messages of the page that have arrived so far have reached their listeners and handlers. */
  taken = (page: Page): Promise<void> => this.turns.reached(page);

  /** Returns the answer to a synchronous call, or null if this frame has made no call with that id. */
  async pickUp(id: string, frameId: string | undefined): Promise<string | null> {
    if (!this.answers.has(id)) {
      // The page's request for the answer has overtaken the message with the call.
      const came = new Promise<void>((done) => this.comers.set(id, done));
      const page = this.targets.pageOfFrame(frameId);
      const late = (page ? this.taken(page) : Promise.resolve()).then(() => pause(2000, undefined, { ref: false }));
      await Promise.race([came, late]);
      this.comers.delete(id);
    }
    const answer = this.answers.get(id);
    if (!answer || !this.isWith(answer.frameId, frameId)) return null;
    this.answers.delete(id);
    clearTimeout(answer.limit);
    return answer.text;
  }

  /** A frame that has begun empty sends its requests in the name of the frame around it. Both have the same origin. */
  private isWith(frameId: string, other = ''): boolean {
    const { documents } = this.targets;
    const session = documents.ofFrame(frameId)?.session;
    return frameId === other || (session !== undefined && session === documents.ofFrame(other)?.session);
  }

  /** Keeps an answer for which the frame's document stands still. */
  keepAnswer(id: string, frameId: string, text: Promise<string>): void {
    const limit = setTimeout(() => this.answers.delete(id), SYNC_LIMIT_MS).unref();
    this.answers.set(id, { frameId, text, limit });
    this.comers.get(id)?.();
  }

  private take(document: PageDocument, sender: Sender, payload: string): void {
    // A page that has closed is no longer heard.
    if (!this.targets.pageOfFrame(document.page.targetId)) return;
    let message: FromPage;
    try {
      message = unpack(payload) as FromPage;
    } catch {
      return;
    }
    switch (message[0]) {
      case 'send': {
        const [, channel, args] = message;
        for (const listener of this.listeners.get(channel) ?? []) this.callListener(channel, listener, sender, args);
        return;
      }
      case 'invoke': {
        const [, id, channel, args] = message;
        const answer = (ok: boolean, value: unknown): void =>
          this.targets.documents.tell(document, ['answer', id, ok, value]);
        const answered = this.call(this.handlers, channel, sender, args)
          .then(([ok, value]) => answer(ok, value))
          // If the handler's answer cannot be packed, the page gets that error.
          .catch((error: Error) => answer(false, error));
        this.watched.get(document)?.push(answered);
        return;
      }
      case 'sync': {
        const [, id, channel, args] = message;
        const text = this.call(this.syncHandlers, channel, sender, args)
          .then(pack)
          .catch((error: Error) => pack([false, error]));
        return this.keepAnswer(id, document.frameId, text);
      }
    }
    // Nobody waits for an answer to these, so there is nothing to refuse.
    if (!sender.mayCall) return;
    // These tell of the document itself, which may have gone while its message waited.
    if (this.targets.documents.ofFrame(document.frameId) !== document) return;
    switch (message[0]) {
      case 'script-error':
        return void document.page.emit('script-error', message[1], message[2]);
      case 'drag':
        return document.page.window.drag(document.page, message[1]);
      case 'entered-fullscreen':
        return document.page.window.shell('enteredFullScreen', document.page.name);
      case 'left-fullscreen':
        return document.page.window.pageFullScreen.left(document.page);
      case 'came-back':
        return document.page.window.cameBack();
      case 'has-keys':
        return document.page.window.keyboard.isAt(document.page);
      case 'keys':
        return this.keysPressed(message[1]);
      case 'edit':
        return document.page.edit(message[1]);
    }
  }

  /** When a listener fails, the others still get the message. */
  private callListener(channel: string, listener: Listener, sender: Sender, args: unknown[]): void {
    try {
      listener(sender, ...args);
    } catch (error) {
      complain(`listener of ${channel}`, error);
    }
  }

  private async call(
    handlers: Map<string, Handler>,
    channel: string,
    sender: Sender,
    args: unknown[],
  ): Promise<[ok: boolean, value: unknown]> {
    const handler = handlers.get(channel);
    if (!handler) return [false, new Error(`nobody answers "${channel}"`)];
    try {
      return [true, await handler(sender, ...args)];
    } catch (error) {
      return [false, asError(error)];
    }
  }

  private senderOf(document: PageDocument): Sender {
    const { documents } = this.targets;
    const { page, frameId, uniqueContextId, origin, isTop } = document;
    return {
      page,
      window: page.window,
      mayCall: may(document, 'call'),
      frame: { id: frameId, document: uniqueContextId, url: documents.urlOf(frameId), origin, isTop },
      reply: (channel, ...args) => documents.tell(document, ['message', channel, args]),
      onGone: (end) => documents.onGone(document, end),
    };
  }
}

function register(handlers: Map<string, Handler>, channel: string, handler: Handler): Unsubscribe {
  if (handlers.has(channel)) throw new Error(`"${channel}" has a handler already`);
  handlers.set(channel, handler);
  return () => {
    if (handlers.get(channel) === handler) handlers.delete(channel);
  };
}
