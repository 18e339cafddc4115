import type { PageMessenger } from '../../sharedIPC/messenger';

/** Gets an event with the channel's name, and then the arguments of the message. */
type Listener = (event: { channel: string }, ...args: unknown[]) => void;

declare global {
  interface Window {
    QCefClient?: ReturnType<typeof createQCefClient>;
  }
}

/** Lets a page exchange plain messages with the main process without giving it the messenger itself. */
export function createQCefClient(client: Pick<PageMessenger, 'send' | 'on'>) {
  const listening: { channel: string; listener: Listener; stop: () => void }[] = [];
  return Object.freeze({
    addEventListener(channel: string, listener: Listener): void {
      listening.push({ channel, listener, stop: client.on(channel, (...args) => listener({ channel }, ...args)) });
    },
    removeEventListener(channel: string, listener: Listener): void {
      const index = listening.findLastIndex((one) => one.channel === channel && one.listener === listener);
      if (index >= 0) listening.splice(index, 1)[0].stop();
    },
    callMethod: (channel: string, ...args: unknown[]): void => client.send(channel, args),
  });
}
