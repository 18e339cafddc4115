// A page may do something for a document in one of its frames only if that document could ask the client itself. Its
// origin does not tell that, because a stranger may have brought it there. So each framed document gives a key to the
// page and to the client, and the client passes it on to the page, unless it refuses the document's messages.
import type { PrivateMessenger } from '../../sharedIPC/privateChannels';

const KEY = '__keyOfDocument__';

/** Runs in the frames of a page, before their own scripts. */
export function introduceDocument(client: PrivateMessenger): void {
  const key = crypto.getRandomValues(new Uint32Array(4)).join('-');
  window.top!.postMessage({ [KEY]: key }, '*');
  client.send('frame/key', key);
}

/**
 * Resolves if the document that has sent a message to this window may call the client. Otherwise it never resolves.
 * `message` must come from a frame.
 */
export type WhenSenderMayCall = (message: MessageEvent) => Promise<void>;

export function createWhenSenderMayCall(client: PrivateMessenger): WhenSenderMayCall {
  /** The last document of each frame that has introduced itself. A stranger's document may have come after it. */
  const introduced = new WeakMap<object, { key: string; origin: string }>();
  const confirmed = new Set<string>();
  /** Only the latest question waits, so that a frame that asks again and again cannot fill the memory. */
  let waiting: { key: string; done: () => void } | undefined;

  const hear = (message: MessageEvent<Record<string, unknown> | null>): void => {
    const { source, origin, data } = message;
    const key = data?.[KEY];
    if (!source || typeof key !== 'string') return;
    // The page's own listeners do not know this message.
    message.stopImmediatePropagation();
    introduced.set(source, { key, origin });
  };
  window.addEventListener('message', hear, true);
  client.on('frame/key', (key) => {
    confirmed.add(key);
    if (waiting?.key === key) waiting.done();
  });

  return ({ source, origin }) =>
    new Promise((done) => {
      const sender = source && introduced.get(source);
      if (sender?.origin !== origin) return;
      if (confirmed.has(sender.key)) done();
      else waiting = { key: sender.key, done };
    });
}
