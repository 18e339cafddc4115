// Runs in the pages of a view that belongs to another view, before their scripts, but not in their frames.
import { write } from '../../render/pageConsole';
import { KCefClient } from '../../render/v1/KCefClient';
import { openPage, setUp } from '../../render/v2/members';
import { recordUse } from '../../render/v2/recordUse';
import { addCompatibility, addHttpRequest } from '../../render/v2/viewPage';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

setUp('preload-bv挂载出错', () => {
  write('start preload inject', location.href);
  const page = openPage(client, 'browserView');
  window.KCefClient = recordUse(new KCefClient(client), client, page.objects.invoke);
  page.add('KRVPLAYER', 'AILib', '__container__', '__browserViewName__', 'invokeEmitOn');
  page.add('signalPlayer', 'signalManager', 'containerManager', 'CommonData');
  addHttpRequest(page);
  page.add('httpRequst', 'httpRequest');
  addCompatibility(client, page);
  write('bv preload init done');
});
