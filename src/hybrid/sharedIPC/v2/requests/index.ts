import type {
  IpcBrowserViewManagerChannel,
  IpcMainHandleChannel,
  IpcMainUIChannel,
  IpcMonitorChannel,
  IpcSystemInfoChannel,
  LectureServiceLifeCycle,
} from '@/enum/ipc';
import type { AnswerOf, ArgumentOf, RequestV2 } from '../request';
import {
  coursewareRequests,
  dataRequests,
  fileRequests,
  httpRequests,
  logRequests,
  machineRequests,
  monitorRequests,
  systemRequests,
} from './machine';
import { nativeUIRequests, roomFlowRequests, roomWindowRequests, viewRequests } from './room';

/** The requests whose methods `ZI2Dodeve.invokeMethod` has. */
export const commonRequests = {
  ...roomWindowRequests,
  ...roomFlowRequests,
  ...coursewareRequests,
  ...dataRequests,
  ...httpRequests,
  ...fileRequests,
  ...machineRequests,
  ...logRequests,
} as const;

/** Old names that nobody answers any more, and names that are no requests. */
type Unanswered =
  | 'openDevTool'
  | 'IpcLectureDownloadChannel'
  | 'EV2UploadPhotoToCDN'
  | 'EV2MethodNotFound'
  | 'EV2StartClassService'
  | 'Ev2CreateClassRooM'
  | 'EV2SCS'
  | 'EV2mvpExerciseFinish'
  | 'EV2CoursewareControl'
  | '__TEST__'
  | 'LectureUpdate'
  | 'EV2SystemLock'
  | 'EV2ListenNetwork'
  | 'EV2ListentVolume';

type Named = Exclude<
  | IpcMainHandleChannel
  | LectureServiceLifeCycle
  | IpcBrowserViewManagerChannel
  | IpcSystemInfoChannel
  | IpcMonitorChannel
  | IpcMainUIChannel,
  Unanswered
>;

/**
 * Every request of the second generation. Most arguments also contain the ids of the asking window and page, which
 * nobody needs. If the arguments are wrong or the page may not ask, the page gets the standard answer with the number
 * 1.
 */
export const requestsV2 = {
  ...commonRequests,
  ...viewRequests,
  ...systemRequests,
  ...monitorRequests,
  ...nativeUIRequests,
} satisfies Record<Named, RequestV2>;

export type RequestNameV2 = keyof typeof requestsV2;
type Row<Name extends RequestNameV2> = (typeof requestsV2)[Name];

/** What the handler gets of the call's arguments. */
export type ArgumentV2<Name extends RequestNameV2> = ArgumentOf<Row<Name>>;
export type AnswerV2<Name extends RequestNameV2> = AnswerOf<Row<Name>>;
