import type { PageMessenger } from '../../sharedIPC/messenger';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import { clockKey } from '../clockKey';
import { createAudio } from '../media/audio';
import { write } from '../pageConsole';
import { createHttp } from './schoolAndFiles';
import { commonMethods, type commonSenders } from './methods';
import { methodsOf, type OwnMethods, type Requests } from './requests';

type Listener = (value: unknown) => void;

/** Methods whose callback is called as often as there is something to tell. */
function createStreams(client: PageMessenger, { hear, stream }: Requests) {
  let isWatchingContainers = false;
  /** Resolves with a function that stops the download. */
  const download = (channel: MessageNameV2) => async (data: unknown, callback?: Listener) => {
    const uuid = clockKey();
    stream(channel, callback, { data, uuid });
    return () => client.send(channel, { action: 'stop', uuid });
  };
  return {
    beforeBwClose: (callback?: () => void) => stream('EV2BeforeBwClose', () => callback?.()),
    startIdleDownload: (config?: Record<string, unknown> | Listener, callback?: Listener) =>
      typeof config === 'function'
        ? stream('EV2StartIdleDownload', config, {})
        : stream('EV2StartIdleDownload', callback, config ?? {}),
    downloadLecture: download('EV2Courseware2'),
    courseware: download('EV2Courseware2'),
    coursewareAI: download('EV2CoursewareAI'),
    generalGetFile: (data: unknown, callback?: Listener) => stream('EV2GeneralGetFile', callback, data),
    EV2ReadyPage: (step: unknown, callback?: Listener) => stream('EV2ReadyPage', callback, step),
    watchSignalContainerChange(callback?: Listener) {
      write(isWatchingContainers ? 'has bind' : 'bind done');
      if (!isWatchingContainers) client.send('EV2ContainerPeriod');
      isWatchingContainers = true;
      hear('EV2ContainerPeriod', callback);
    },
    notice: (callback?: Listener) => stream('EV2Notice', callback),
    openDevTool: (windowId: unknown) => client.send('openDevTool', windowId),
  };
}

/** Messages between the room page and the main process while a lecture runs. */
const lectureBus = {
  async lectureUpdate(callback: (data: unknown, dispatch: (reply: unknown) => void) => void): Promise<void> {
    const dispatch = (reply: unknown): void => void lectureBus.lectureRenderUpdate(reply);
    window.ZI2Dodeve!.invokeEmitOn!.on('MainUpdate2RoomRender', (data) => callback(data, dispatch));
  },
  async lectureRenderUpdate(data: unknown): Promise<void> {
    window.ZI2Dodeve!.invokeEmitOn!.emit('RoomRenderUpdate2Main', data, 'mainProcess');
  },
};

/** The requests of `ZI2Dodeve.invokeMethod`. */
export function createInvoke(client: PageMessenger, requests: Requests) {
  return {
    ...createAudio(),
    ...methodsOf(commonMethods, requests),
    ...(createStreams(client, requests) satisfies OwnMethods<typeof commonSenders>),
    ...lectureBus,
    ...(createHttp(requests) satisfies OwnMethods<typeof commonMethods>),
    callH5PluginAction: (): unknown => undefined,
  };
}
