import type { PageMessenger } from '../../sharedIPC/messenger';
import { VERSION_Enum } from '../../sharedIPC/preDownload';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import { lessonKeys } from '../commonData';
import { createLocalData } from '../localData';
import { write } from '../pageConsole';
import { createPreDownload } from '../preDownload';
import { createClientUI } from './clientUI';
import { createInvoke } from './invoke';
import { monitorMethods, systemMethods, type systemSenders, viewMethods } from './methods';
import { methodsOf, type OwnMethods, type Requests, requestsOf } from './requests';

/** `ZI2Dodeve.bvManager`: the views of the window. */
function createBvManager(requests: Requests) {
  const methods = methodsOf(viewMethods, requests);
  return { ...methods, getBrowserViews: methods.getBrowserViewIdNameMap };
}

const NO_POLL = { status: false, during: 5000 };

/** `ZI2Dodeve.system`: the machine. */
function createSystem(requests: Requests) {
  const { stream } = requests;
  const poll = (channel: MessageNameV2, failure: string, options: object, hear: (value: never) => void): void => {
    try {
      stream(channel, hear, options);
    } catch (error) {
      write(failure, error);
    }
  };
  const listeners = {
    systemLock: (callback: (isLocked: boolean) => void) => stream('EV2SystemLock', callback),
    listenNetwork: (options: object = NO_POLL, callback?: (network: unknown) => void) =>
      poll('EV2ListenNetwork', 'listenNetworkError', options, (networks?: unknown[]) => {
        write('EV2ListenNetworkSpeed', networks);
        if (networks) callback?.(networks[0]);
      }),
    listenVolume: (options: object = NO_POLL, callback?: (volume: number) => void) =>
      poll('EV2ListentVolume', 'listentVolumeError', options, (volume: number) => {
        write('EV2ListentVolume', volume);
        callback?.(volume);
      }),
  } satisfies OwnMethods<typeof systemSenders>;
  return { ...listeners, ...methodsOf(systemMethods, requests) };
}

/** Makes the objects that the page API of a page consists of. */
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
