import type { LocalCommonData } from '@/data/commonData/localCommonData';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { createCommonData } from '../commonData';
import { krvPlayerOf } from '../media/krvPlayer';
import { BvContainerManager } from './containerManager';
import { IpcFunc } from './IpcFunc';
import { createPageObjects } from './pageObjects';
import { AiSignalPlayer, BvSignalManager, BvSignalPlayer } from './signalPlayers';
import { BVClient, BWClient } from './ZI2Dodeve';

export type Container = 'browserWindow' | 'browserView';

/**
 * Puts the page API on the page. Returns a function that adds further members, in the order in which they are named.
 */
export function openPage(client: PageMessenger, container: Container) {
  const objects = createPageObjects(client);
  const api = container === 'browserWindow' ? new BWClient(client, objects) : new BVClient(client, objects);
  window.ZI2Dodeve = api;

  const { httpRequst } = objects.invoke;
  let lessonData: LocalCommonData | undefined;
  const bus = new IpcFunc(client, container);
  const members = {
    localData: objects.localData,
    get KRVPLAYER() {
      return krvPlayerOf(client, objects.invoke);
    },
    AILib: api.AILib,
    __container__: container,
    __browserViewName__: '',
    invokeEmitOn: bus,
    signalPlayer: new BvSignalPlayer(bus),
    signalManager: new BvSignalManager(bus, { containerType: container, containerID: client.pageId }),
    aiSignalPlayer: new AiSignalPlayer(bus),
    containerManager: new BvContainerManager(bus),
    /** Made on first use: few pages need it, and making it takes a while. */
    get CommonData() {
      return (lessonData ??= createCommonData(client, objects.localData));
    },
    httpRequst,
    httpRequest: httpRequst,
  };

  const add = (...wanted: (keyof typeof members)[]): void => {
    for (const name of wanted) Object.defineProperty(api, name, Object.getOwnPropertyDescriptor(members, name)!);
  };
  return { api, add, objects };
}

/** Runs the set-up of a page. If it fails, the page keeps what was set up before. */
export function setUp(failure: string, work: () => void): void {
  try {
    work();
  } catch (error) {
    console.error(failure, error);
  }
}
