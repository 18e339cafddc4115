import type { PageMessenger } from '../sharedIPC/messenger';
import { type WindowEvent, type WindowOperation, windowOperations } from '../sharedIPC/privateChannels';
import { hearWholePage } from './wholePage';

type Listener = () => void;

/** What a page may do with the window that shows it. */
export interface CurrentWindow extends Record<WindowOperation, (on?: boolean) => void> {
  readonly id: number;
  on(event: WindowEvent, listener: Listener): CurrentWindow;
  once(event: WindowEvent, listener: Listener): CurrentWindow;
  addListener(event: WindowEvent, listener: Listener): CurrentWindow;
  removeListener(event: WindowEvent, listener: Listener): CurrentWindow;
}

export function createCurrentWindow(client: PageMessenger): CurrentWindow {
  let listeners: { event: WindowEvent; listener: Listener; isOnce: boolean }[] = [];
  let watches = false;

  const watch = (): void => {
    if (watches) return;
    watches = true;
    hearWholePage(client);
    client.on('currentWindow/event', (event) => {
      const called = listeners.filter((entry) => entry.event === event);
      listeners = listeners.filter((entry) => !(entry.isOnce && called.includes(entry)));
      for (const { listener } of called) listener();
    });
    client.send('currentWindow/watch');
  };
  const add = (isOnce: boolean) => (event: WindowEvent, listener: Listener) => {
    watch();
    listeners.push({ event, listener, isOnce });
    return currentWindow;
  };

  const currentWindow = {
    id: client.windowId,
    on: add(false),
    once: add(true),
    addListener: add(false),
    removeListener(event, listener) {
      const index = listeners.findIndex((entry) => entry.event === event && entry.listener === listener);
      if (index >= 0) listeners.splice(index, 1);
      return currentWindow;
    },
  } as CurrentWindow;
  for (const operation of windowOperations) {
    currentWindow[operation] = (on) => client.send('currentWindow', operation, on);
  }
  return currentWindow;
}
