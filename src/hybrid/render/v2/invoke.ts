import type { PageMessenger } from '../../sharedIPC/messenger';
import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import type { RequestNameV2 } from '../../sharedIPC/v2/requests';
import { clockKey } from '../clockKey';
import { createAudio } from '../media/audio';
import { write } from '../pageConsole';
import { createHttp } from './schoolAndFiles';
import { bareMethods, type ShapedMethod, shapedMethods, signedMethods, type TableMethods } from './methods';
import type { Requests } from './requests';

type Listener = (value: unknown) => void;

const mapValues = <Name extends string, Row>(table: Record<Name, Row>, make: (row: Row, name: string) => unknown) =>
  Object.fromEntries(Object.entries<Row>(table).map(([name, row]) => [name, make(row, name)])) as Record<Name, unknown>;

const shaped =
  ({ ask }: Requests, name: string, method: ShapedMethod) =>
  async (...args: unknown[]): Promise<unknown> => {
    const { channel, argument = (first: unknown) => first, result, otherwise, logName = name } = method;
    try {
      return result(await ask(channel, argument(...args)));
    } catch (error) {
      if (logName) write(logName, error);
      return otherwise;
    }
  };

/** Answers that come as often as there is something to tell. */
function createStreams(client: PageMessenger, { hear, stream }: Requests) {
  let isWatchingContainers = false;
  /** Resolves with what ends the download. */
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

/** Between the room page and the main process, while a lecture runs. */
const lectureBus = {
  async lectureUpdate(callback: (data: unknown, dispatch: (reply: unknown) => void) => void): Promise<void> {
    const dispatch = (reply: unknown): void => void lectureBus.lectureRenderUpdate(reply);
    window.ZI2Dodeve!.invokeEmitOn!.on('MainUpdate2RoomRender', (data) => callback(data, dispatch));
  },
  async lectureRenderUpdate(data: unknown): Promise<void> {
    window.ZI2Dodeve!.invokeEmitOn!.emit('RoomRenderUpdate2Main', data, 'mainProcess');
  },
};

/** The common requests of a page. */
export function createInvoke(client: PageMessenger, requests: Requests) {
  /** What becomes of it is for nobody. */
  const tell = (channel: RequestNameV2) => (argument?: unknown) =>
    void requests.ask(channel, argument).catch(() => undefined);
  const fromTables = {
    ...mapValues(bareMethods, (channel) => () => requests.signed(channel)()),
    ...mapValues(signedMethods, (channel) => requests.signed(channel)),
    ...mapValues(shapedMethods, (method, name) => shaped(requests, name, method)),
  } as TableMethods;

  return {
    ...createAudio(),
    ...fromTables,
    getFeedbackData: requests.plain('EV2GetFeedbackData'),
    saveImg: requests.plain('EV2SaveImg'),
    registerContainerConfig: tell('EV2RegisterContainerConfig'),
    hookFinished: tell('hookFinished'),
    recoverFinished: () => tell('recoverFinished')(),
    ...createStreams(client, requests),
    ...lectureBus,
    ...createHttp(requests),
    callH5PluginAction: (): unknown => undefined,
  };
}
