// Runs in pages that need nothing from the client but its configuration, before their scripts.
import { write } from '../../render/pageConsole';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

try {
  Object.assign(window, { ZI2Dodeve: { appConfig: client.values.appConfig } });
  write('ZI2Dodeve injected');
} catch (error) {
  console.error('ZI2Dodeve not injected', error);
}
