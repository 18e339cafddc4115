// Runs before the scripts of every page of a first-generation window, in its frames too.
import type { PageMessenger } from '../../sharedIPC/messenger';
import { createLocalData } from '../localData';

declare const client: PageMessenger;

Object.assign(window, {
  ele_winId: client.windowId,
  KCefClient: { localData: createLocalData(client) },
});
