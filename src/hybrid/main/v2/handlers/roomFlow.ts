/*
 * Answers the page requests that lead into a class, between its pages and out of it, by handing
 * each one to the business module that does the work. Plain handlers get the sender, the room if
 * there is one, and the argument, and what they return is the whole answer. Those inside inRoom or
 * standard return extra fields at most, and the wrapper builds the success or failure around them.
 * Entry and exit are started without waiting, so their answers say nothing about how they end.
 */
import { AppManager, IEntryEnum } from '@/business/app-manager';
import { containerManager } from '@/business/container/ContainerManager';
import {
  pageSwitch,
  type PageWindow,
  regEnterRoomIngPageConfig,
  regEnterRoomIngPageRouter,
} from '@/business/room/GoClassRoomService/pageRouter';
import { roomManager } from '@/business/room/lecture/RoomManager';
import { PCStageSwitch } from '@/business/room/stage';
import { isWebAddress, open } from '@/common/application/windows/open';
import { _isTips_ } from '@/config/testEnvironment';
import { localData } from '@/data/localData';
import { ExitRoomType } from '@/enum/common';
import { LocalDataKey } from '@/enum/storeKeys';
import { consoleAction, IpcLog } from '@/logger';
import type { Sender } from '@/shell';
import { eventHub } from '@/utils/events';
import { isObject } from '@/utils/kinds';
import { inRoom, standard } from '../reply';
import type { HandlersV2 } from '../types';

/** Before the first room, the next page takes the place of the one that asks. */
const ownWindowOf = ({ page, window }: Sender): PageWindow => ({
  // The address opens in the asking page itself. Only web addresses go through _isTips_ first; all
  // others are passed on unchanged.
  loadURL: (url) => open(page, isWebAddress(url) ? _isTips_(url) : url),
  setBackgroundColor: (color) => window.setBackgroundColor(color),
});

/**
 * Whatever isObject rejects becomes an empty object, so the room manager can read fields without
 * checking for null.
 */
const lectureOptions = (given: unknown) => (isObject(given) ? given : {});

/**
 * The way into a class, through it and out of it. Pages learn the outcome of most requests from the room's own events.
 */
export const roomFlowHandlers = {
  EV2GoClassRoom(_event, _room, options) {
    IpcLog.info('进入教室', options);
    void AppManager.entryHandle(IEntryEnum.GoClassRoomEntry, options);
  },
  EV2ExitClassRoom(_event, room, config) {
    // This handler does not go through openRoom, so v2MainWindow is undefined if there has been no
    // room yet.
    const options = { config, v2MainWindow: room };
    void AppManager.entryHandle(IEntryEnum.ExitRoomEntry, { from: ExitRoomType.fromActionV2, options });
  },
  EV2IsGoClassRoom: (_event, _room, course) => IpcLog.info('EV2IsGoClassRoom', course),
  PCStageSwitch: (_event, _room, { stage, options = {} }) => PCStageSwitch(stage, options),

  async EV2PageSwitch(event, room, { from, to = '', config = {} }) {
    IpcLog.info('EV2PageSwitch', from, to, config);
    // A room stays set after its class has ended, so the asking page's own window stands in only
    // before the first one. The switch is awaited, so its failure also fails the page's call.
    await pageSwitch(from, to, config, room ?? ownWindowOf(event));
  },
  EV2RegEnterRoomFlowConfig: (_event, _room, flow) => regEnterRoomIngPageRouter(flow),
  EV2RegEnterRoomPageConfig: (_event, _room, pages) => regEnterRoomIngPageConfig(pages),
  // The configuration is kept as JSON text, so readers have to parse it.
  EV2RegisterContainerConfig: (_event, _room, config) =>
    void localData.set(LocalDataKey.FE_CONTAINER_CONFIG, JSON.stringify(config)),

  ...inRoom({
    // The manager takes the options first and the room second, the reverse of the order in which
    // inRoom passes them.
    LectureBootstrap: (room, options) => roomManager._lectureBootstrap(lectureOptions(options), room),
    LectureStart: (room, options) => roomManager._lectureStart(lectureOptions(options), room),
    LectureClose: () => roomManager._lectureClose(),
  }),
  // Lectures can neither be switched nor restarted.
  LectureSwitch: () => {},
  LectureRestart: () => {},

  // Every container gets these, and knows by itself whether the page is its own.
  hookFinished(event, _room, answer) {
    for (const container of containerManager.containerList) container.hookFinished(event, answer);
  },
  recoverFinished(event) {
    consoleAction('recoverFinished');
    for (const container of containerManager.containerList) container.recoverFinished(event);
  },

  EV2RealTimeClient(_event, _room, request) {
    IpcLog.info('EV2RealTimeClient', request);
    eventHub.emit('realTimeClient', request);
    // The answer tells only that the request was emitted, not that a listener took it up.
    return true;
  },
  ...standard({
    // An error thrown by a listener during the emit, or by a missing argument, is caught in the
    // wrapper and reaches the page as a failure answer.
    TriggerPCEvent(_room, { eventName, data }) {
      eventHub.emit(eventName, data);
      return { data: '' };
    },
  }),
} satisfies Partial<HandlersV2>;
