import type { PageMessenger } from '../../sharedIPC/messenger';
import { VERSION_Enum } from '../../sharedIPC/preDownload';
import { lessonKeys } from '../commonData';
import { createLocalData } from '../localData';
import { createPreDownload } from '../preDownload';
import { createBvManager } from './bvManager';
import { createClientUI } from './clientUI';
import { createInvoke } from './invoke';
import { monitorMethods } from './methods';
import { methodsOf, requestsOf } from './requests';
import { createSystem } from './services';

/** One of each for every page. */
export function createPageObjects(client: PageMessenger) {
  const requests = requestsOf(client);
  const localData = createLocalData(client, lessonKeys);
  return {
    localData,
    invoke: { ...createInvoke(client, requests), ...createPreDownload(client, localData, VERSION_Enum.V2) },
    browserViewManager: createBvManager(requests),
    clientUI: createClientUI(client, requests),
    system: createSystem(requests),
    monitor: methodsOf(monitorMethods, requests),
  };
}

export type PageObjects = ReturnType<typeof createPageObjects>;
