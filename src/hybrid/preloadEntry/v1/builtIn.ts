// Runs before the scripts of the client's own pages that speak to the main process directly, and of no others.
import type { PageMessenger } from '../../sharedIPC/messenger';
import { PageObjectChannel } from '../../sharedIPC/pageObject';

declare const client: PageMessenger;

const clientMessages: Pick<PageMessenger, 'send' | 'on'> = {
  send: (channel, ...args) => client.send(channel, ...args),
  on: (channel, listener) => client.on(channel, listener),
};
const close = (): void => client.send(PageObjectChannel.WINDOW, 'close');
Object.assign(window, { ZI2Dodeve: { appConfig: client.values.appConfig }, clientMessages, close });
