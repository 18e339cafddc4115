/*
 * Runs the store service against fake messages and two made-up documents, and checks who is told
 * of a change. The service starts once, when the module loads, and works on the real localData, so
 * the keys are reset before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import type { HostMessages, Sender } from '@/shell';
import { StoreService } from './store';

type Handler = (sender: Sender, ...args: unknown[]) => unknown;

const { origin } = new URL(runtimeConfig.appHost);
const handlers = new Map<string, Handler>();
/**
 * Stands for both handle and handleSync. The fake has no way to register one-way messages, so
 * every store channel has to be one that answers.
 */
const handle = (channel: string, handler: Handler) => void handlers.set(channel, handler);
new StoreService({ handle, handleSync: handle } as unknown as HostMessages)._start();

/** A page's document, and what it has heard. */
class PageDocument {
  heard: unknown[] = [];
  ends: (() => void)[] = [];

  constructor(private readonly document: string) {}

  /**
   * Builds a new sender for each call with the same frame id, so the service can tell pages apart
   * only by the document's name.
   */
  ask = (channel: string, ...args: unknown[]): unknown =>
    handlers.get(channel)!(
      {
        mayCall: true,
        frame: { id: 'frame', document: this.document, origin, url: `${origin}/` },
        reply: (_channel: string, name: unknown) => this.heard.push(name),
        onGone: (end: () => void) => this.ends.push(end),
      } as unknown as Sender,
      ...args,
    );
}

beforeEach(() => void localData.reset(['a', 'b']));

test('a document that keeps values hears of what others write, as long as it is there', () => {
  const [old, next] = [new PageDocument('1'), new PageDocument('2')];
  expect(old.ask('localData/read', ['a', 'b'])).toEqual([undefined, undefined]);
  // A repeated read must not register the document again; the count of 1 in ends checks that.
  old.ask('localData/read', ['a']);
  expect(old.ask('localData/write', 'a', 1)).toBe(true);
  localData.set('b', 2);
  expect(old.heard).toEqual(['b']);

  // The frame holds the next document before the old one is known to be gone.
  expect(next.ask('localData/read', ['a'])).toEqual([1]);
  for (const end of old.ends) end();
  // Only the second document hears of this one. Its own removal of 'b' afterwards brings it no
  // notice.
  localData.set('a', 3);
  next.ask('localData/remove', 'b');
  expect([old.heard, old.ends.length, next.heard]).toEqual([['b'], 1, ['a']]);
});
