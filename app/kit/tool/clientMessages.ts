import { onScopeDispose } from 'vue';
import type { PlainMessenger } from '@/hybrid/sharedIPC/messenger';

const messenger = () => Reflect.get(window, 'clientMessages') as Pick<PlainMessenger, 'send' | 'on'>;

/** For the client's own pages that speak to the main process directly. */
export const send = (channel: string, content: unknown): void => messenger().send(channel, content);

/** Listens until the calling scope ends. */
export function useMessage<Content>(channel: string, listener: (content: Content) => void): void {
  onScopeDispose(messenger().on(channel, (content) => listener(content as Content)));
}
