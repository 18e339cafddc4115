// What windows and the start report to the school's services. Each function stands for a service that is still to come
// and will call it; until then the report is written to the log, where nothing of it is lost.
import { MonitorLog } from '@/logger';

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
}

const write =
  <Values>(service: string) =>
  (values: Values): void =>
    MonitorLog.debug(service, values);

export const reports = {
  /** Something went well in a window or view. */
  containerUbs: write<ContainerUbs>('containerUbs'),
  /** Something went wrong in a window or view. */
  containerError: write<ContainerError>('containerError'),
  /** One step in the life of a window or view. */
  perfomaceForBWBV: write<{ hookid: FlowHookId; name: string; type: string }>('perfomaceForBWBV'),
  /** Ends the regular looks at what the room window uses of the machine. */
  closeListenTask: (): void => {},
  /** Usage statistics. */
  statlog: write<{ name: string; paid: number }>('statlog'),
  /** Measuring points. */
  _log2APMV2: write<{ point: string } & Record<string, unknown>>('_log2APMV2'),
  _log2APM: write<Record<string, unknown>>('_log2APM'),
  /** Values that follow a pupil's way through the client. */
  setTackingData: write<Record<string, string | number>>('setTackingData'),
  /** One performance record, sent at once. */
  startDetection: write<Record<string, unknown>>('startDetection'),
};
