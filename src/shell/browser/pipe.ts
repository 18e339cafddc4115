import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping';
import type { Unsubscribe } from '../types';
import { Gathering } from './gathering';

type Commands = ProtocolMapping.Commands;
type ProtocolEvents = ProtocolMapping.Events;
export type Params<Name extends keyof Commands> = Commands[Name]['paramsType'][0];
export type Result<Name extends keyof Commands> = Commands[Name]['returnType'];
export type Notice<Name extends keyof ProtocolEvents> = ProtocolEvents[Name][0];

interface Answer {
  id?: number;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
  sessionId?: string;
}

/** Every notice of the browser begins like this; answers do not. */
const NOTICE = '{"method":"';

/** The longest command. If the browser gets more than 100 MiB, it closes the pipe and ends, with all its windows. */
const MOST_BYTES = 100 * 2 ** 20 - 4096;

const isTooLong = (command: string): boolean =>
  command.length > MOST_BYTES / 3 && Buffer.byteLength(command) > MOST_BYTES;

/** Whether a command can contain this text. Each letter takes six bytes at most. */
export const fitsInCommand = (text: string): boolean =>
  text.length < MOST_BYTES / 8 ||
  // The exact check is only made if the text alone is not too long yet, since it can take seconds.
  (text.length < MOST_BYTES && !isTooLong(JSON.stringify(text) + ' '.repeat(1024)));

/** The browser is gone, or the page or window that was asked. */
export class BrowserGone extends Error {}

/** Sends commands to the browser and receives its answers and notices, as JSON texts that each end with a zero byte. */
export class Pipe {
  private lastId = 0;
  private readonly gathering = new Gathering();
  closed = false;
  private readonly waiting = new Map<
    number,
    { method: string; session: string | undefined; done: (result: unknown) => void; fail: (error: Error) => void }
  >();
  private readonly listeners = new Map<string, ((params: never, session: string) => void)[]>();

  private output: Writable | null = null;
  /** What was sent before the first answer. If the browser ends without one, the next one gets all of it. */
  private early: string[] = [];
  /** Whether the browser has said anything. */
  isAnswered = false;
  private held: (() => void) | undefined;

  /** Commands that were sent before this have waited, and are sent now. Can be called again until there is an answer. */
  connect(output: Writable, input: Readable): void {
    this.output = output;
    input.setEncoding('utf8');
    input.on('data', (chunk: string) => {
      this.isAnswered = true;
      this.early = [];
      this.receive(chunk);
    });
    const lost = (): void => void (this.isAnswered && this.close());
    input.on('error', lost);
    output.on('error', lost);
    for (const text of this.early) output.write(text);
  }

  send<Name extends keyof Commands>(method: Name, params?: Params<Name>, session?: string): Promise<Result<Name>> {
    const { held } = this;
    this.held = undefined;
    held?.();
    return new Promise<unknown>((done, fail) => {
      if (this.closed) return fail(new BrowserGone(`${method}: the browser is gone`));
      const id = ++this.lastId;
      const text = JSON.stringify({ id, method, params: params ?? {}, sessionId: session }) + '\0';
      if (isTooLong(text)) return fail(new Error(`${method}: too large for the browser`));
      this.waiting.set(id, { method, session, done, fail });
      if (!this.isAnswered) this.early.push(text);
      this.output?.write(text);
    }) as Promise<Result<Name>>;
  }

  /** Like `send`, for commands that fail only because the page has gone meanwhile. */
  tell<Name extends keyof Commands>(method: Name, params?: Params<Name>, session?: string): void {
    this.send(method, params, session).catch(() => {});
  }

  /** For a caller that holds commands back: `sendHeld` runs before the next command, so that none overtakes them. */
  beforeNextCommand(sendHeld: () => void): void {
    this.held = sendHeld;
  }

  on<Name extends keyof ProtocolEvents>(
    method: Name,
    listener: (params: Notice<Name>, session: string) => void,
  ): Unsubscribe {
    this.listeners.set(method, [...(this.listeners.get(method) ?? []), listener]);
    return () => {
      const left = this.listeners.get(method) ?? [];
      this.listeners.set(
        method,
        left.filter((other) => other !== listener),
      );
    };
  }

  close(): void {
    if (this.closed) return;
    this.closed = true;
    for (const { method, fail } of this.waiting.values()) fail(new BrowserGone(`${method}: the browser is gone`));
    this.waiting.clear();
  }

  /** Rejects all open commands of a session that has ended, since the browser never answers them. */
  endSession(session: string): void {
    this.endWaiting(session, () => true);
  }

  /** Rejects the calls that a crashed page never answers. Its session goes on: another address can be loaded there. */
  endCode(session: string): void {
    this.endWaiting(session, (method) => method === 'Runtime.evaluate' || method === 'Runtime.callFunctionOn');
  }

  private endWaiting(session: string, fits: (method: string) => boolean): void {
    for (const [id, entry] of this.waiting) {
      if (entry.session !== session || !fits(entry.method)) continue;
      this.waiting.delete(id);
      entry.fail(new BrowserGone(`${entry.method}: the page is gone`));
    }
  }

  private receive(chunk: string): void {
    let from = 0;
    for (let end = chunk.indexOf('\0'); end >= 0; end = chunk.indexOf('\0', from)) {
      this.gathering.add(chunk.slice(from, end));
      const text = this.gathering.take();
      from = end + 1;
      if (this.concerns(text)) this.take(JSON.parse(text) as Answer);
    }
    if (from < chunk.length) this.gathering.add(chunk.slice(from));
  }

  /** Whether anybody listens to this text. Most notices of a busy page have no listener, and are not parsed. */
  private concerns(text: string): boolean {
    if (!text.startsWith(NOTICE)) return true;
    return Boolean(this.listeners.get(text.slice(NOTICE.length, text.indexOf('"', NOTICE.length)))?.length);
  }

  private take(answer: Answer): void {
    if (answer.id !== undefined) {
      const entry = this.waiting.get(answer.id);
      if (!entry) return;
      this.waiting.delete(answer.id);
      if (answer.error) entry.fail(new Error(`${entry.method}: ${answer.error.message}`));
      else entry.done(answer.result);
      return;
    }
    for (const listener of this.listeners.get(answer.method ?? '') ?? [])
      listener(answer.params as never, answer.sessionId ?? '');
  }
}
