import { containerManager, containerMethod } from '@/business/container';
import { SignalManager } from '@/business/signal';
import { consoleAction } from '@/logger';
import type { HandlersV2, ListenersV2 } from '../types';

/** Every container hears these; each knows whether the page is its own. */
export const containerHandlers = {
  hookFinished(event, _room, answer) {
    for (const container of containerManager.containerList) container.hookFinished(event, answer);
  },
  recoverFinished(event) {
    consoleAction('recoverFinished');
    for (const container of containerManager.containerList) container.recoverFinished(event);
  },
} satisfies Partial<HandlersV2>;

/** A subscription lasts as long as the document that has asked for it. */
export const noticeListeners = {
  EV2ContainerPeriod(event) {
    const stop = containerMethod.onAction((notice) => event.reply('EV2ContainerPeriod', notice));
    event.onGone(stop);
  },
  EV2Notice(event) {
    const stop = SignalManager.onAction((text) => event.reply('EV2Notice', text));
    event.onGone(stop);
  },
} satisfies Partial<ListenersV2>;
