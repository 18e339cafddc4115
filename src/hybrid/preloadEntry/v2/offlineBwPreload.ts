// Runs before the scripts of the player of downloaded lessons.
import { krvPlayerOf } from '../../render/media/krvPlayer';
import { write } from '../../render/pageConsole';
import { setUp } from '../../render/v2/members';
import { offlineLesson } from '../../render/v2/offlineLesson';
import { createPageObjects } from '../../render/v2/pageObjects';
import type { PageMessenger } from '../../sharedIPC/messenger';

declare const client: PageMessenger;

setUp('bw挂载出错', () => {
  write('start preload inject', location.href);
  const { localData, invoke, system, monitor } = createPageObjects(client);
  window.ZI2Dodeve = {
    extInfo: offlineLesson(localData, new URLSearchParams(location.search)),
    get KRVPLAYER() {
      return krvPlayerOf(client, invoke);
    },
    system,
    monitor,
    invokeMethod: invoke,
    __container__: 'browserWindow',
  };
  write('bw preload init done');
});
