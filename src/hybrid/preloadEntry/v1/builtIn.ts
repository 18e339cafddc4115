// Runs only in the client's own pages that speak to the main process directly, before their scripts.
import type { PageMessenger, PlainMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

const clientMessages: Pick<PlainMessenger, 'send' | 'on'> = {
  send: (channel, ...args) => client.send(channel, ...args),
  on: (channel, listener) => client.on(channel, listener),
};
const close = (): void => client.send('currentWindow', 'close');
Object.assign(window, { ZI2Dodeve: { appConfig: client.values.appConfig }, clientMessages, close });
