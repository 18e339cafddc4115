// What windows and views report of themselves. The service that watches them is still to come and will take these calls;
// until then they are kept with the other reports.
import { keepRecord } from '@/common/monitor/records';
import { SignFrom, type SignLogCode } from '@/enum/log';
import { notThereYet } from '@/logger/notThereYet';

/** How far a window or view has come, in records of its performance. */
export const FlowHookId = {
  CREATE: 1,
  INIT: 2,
  LOADED: 3,
  CREATED: 4,
  DESTORY: 5,
  DESTORYED: 6,
  CRASHED: -1,
  CREATEERROR: -2,
  DESTORYERROR: -3,
} as const;
export type FlowHookId = (typeof FlowHookId)[keyof typeof FlowHookId];

export interface ContainerUbs {
  target: number;
  type: 'browserWindow' | 'browserView';
  extcode: string;
  name: string;
  id: number;
  url: string;
}

export interface ContainerError {
  catch: number;
  type: 'browserWindow' | 'browserView';
  extcode: string;
  name: string;
  id?: number;
}

const write =
  <Values>(service: string) =>
  (values: Values): void =>
    keepRecord(`v2MonitorManage.${service}`, values);

export const reports = {
  /** Something went well in a window or view. */
  containerUbs: write<ContainerUbs>('containerUbs'),
  /** Something went wrong in a window or view. */
  containerError: write<ContainerError>('containerError'),
  /** One step in the life of a window or view. */
  perfomaceForBWBV: write<{ hookid: FlowHookId; name: string; type: string; time?: number }>('perfomaceForBWBV'),
  /** The process of a view's page, with the milliseconds that the page took to load. */
  getProcessInfo: write<{ pid: number; sourceType?: number | string; loadTime: number }>('getProcessInfo'),
  /** One step of the way into a room. */
  interRoomUbs: write<{ target: number; msg: string }>('interRoomUbs'),
  /** One step of a signal on its way to a page or container. Its content stays out of the log: there are too many. */
  signLogUpload: (
    signal: { sig_no?: unknown },
    code: SignLogCode,
    channel = '',
    from: SignFrom = SignFrom.UnKnow,
  ): void => keepRecord('v2MonitorManage.signLogUpload', signal.sig_no, code, channel, from),
  /** Looks regularly at what the room window and its views use of the machine. */
  openListenTask: (_room: object): void => void notThereYet('watch over the room’s use of the machine'),
  /** Ends the regular looks. */
  closeListenTask: (): void => void notThereYet('end of the watch over the room'),
};
