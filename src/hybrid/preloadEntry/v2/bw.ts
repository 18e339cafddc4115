// Runs in the pages of a room window and in their frames, before their scripts.
import { write } from '../../render/pageConsole';
import { openPage, setUp } from '../../render/v2/members';
import { addHttpRequest } from '../../render/v2/viewPage';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

setUp('bw挂载出错', () => {
  write('start preload inject', location.href);
  const page = openPage(client, 'browserWindow');
  page.add('localData', 'KRVPLAYER', '__container__', 'invokeEmitOn');
  page.add('signalPlayer', 'signalManager', 'containerManager', 'CommonData');
  addHttpRequest(page);
  client.send('crashReport', 'V2');
  write('bw preload init done');
});
