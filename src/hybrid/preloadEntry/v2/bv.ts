// Runs in the pages of a view before their scripts, but not in their frames.
import { write } from '../../render/pageConsole';
import { openPage, setUp } from '../../render/v2/members';
import { addCompatibility, addHttpRequest } from '../../render/v2/viewPage';
import type { PageMessenger } from '../../sharedIPC/messenger';

/**
 * Only a declaration: the object must already be in scope when this script runs.
 */
declare const client: PageMessenger;

// The steps run in order and a throw skips the rest, so the closing log line and the crashReport
// message show that the members before them were added.
setUp('preload-bv挂载出错', () => {
  write('start preload inject', location.href);
  const page = openPage(client, 'browserView');
  page.add('localData', 'KRVPLAYER', 'AILib', '__container__', '__browserViewName__', 'invokeEmitOn');
  page.add('signalPlayer', 'signalManager', 'aiSignalPlayer', 'containerManager', 'CommonData');
  addHttpRequest(page);
  page.add('httpRequst', 'httpRequest');
  addCompatibility(client, page);
  write('bv preload init done');
  client.send('crashReport', 'BV');
});
