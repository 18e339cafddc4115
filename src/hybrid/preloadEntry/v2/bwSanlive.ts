// Runs in the pages of a three-split-screen room before their scripts. These pages use both generations of the page
// API.
import { write } from '../../render/pageConsole';
import { addRecordPlayer } from '../../render/plugins';
import { KCefClient } from '../../render/v1/KCefClient';
import { openPage, setUp } from '../../render/v2/members';
import { addHttpRequest } from '../../render/v2/viewPage';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

setUp('bw挂载出错', () => {
  write('start preload inject', location.href);
  const page = openPage(client, 'browserWindow');
  window.KCefClient = new KCefClient(client);
  addRecordPlayer(client);
  page.add('localData', '__container__', 'invokeEmitOn', 'CommonData');
  addHttpRequest(page);
  write('bwSanlive preload init done');
});
