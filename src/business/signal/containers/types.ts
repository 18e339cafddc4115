import type { Container } from '@/business/container/Container';
import type { ContainerConfig, ContainerFailure } from '@/business/container/types';
import type { ContainerSignalType } from '@/enum/signal';
import type { SignalRecord } from '../types';

/** What a package says of the signals that it consumes. */
export interface SignalConfig {
  signalNo: { signo: number; type: ContainerSignalType }[];
  [field: string]: unknown;
}

export interface ContainerDescription extends ContainerConfig {
  /** Folder of the resources that the package's code works with. */
  resourcePath: string;
  resourceSplit: number;
  /** There once the container has been registered. */
  signalConfig?: SignalConfig;
}

export interface ConsumeRecord {
  container: Container;
  signalType: ContainerSignalType;
  signal: SignalRecord;
  conf: ContainerDescription;
  consumeId: string;
}

export interface Consumed extends Pick<ConsumeRecord, 'container' | 'signalType' | 'signal'> {
  /** Of a reset or a close, for which no error hook runs. */
  failure?: ContainerFailure;
}

export interface SignalHook {
  /** Asked as soon as the signal comes. Its turn waits until this ends, whatever comes of it. */
  signalArrived?(record: ConsumeRecord): unknown;
  /** The signal goes on only if `next` has been called when this ends, or if this fails. */
  beforeSignalHandled?(record: ConsumeRecord, next: () => void): unknown;
  afterSignalHandled?(consumed: Consumed): unknown;
  errorSignalHandled?(failure: ContainerFailure): unknown;
}

/** Which container takes a signal, and how what the signal opens is closed again. */
export interface CloseSignalInfo {
  name: string;
  sourceType: number;
  signalType: ContainerSignalType;
  /** 0 when the container names none. */
  closeSignalNo: number;
  closeSignalType: ContainerSignalType;
}

export const IAISignalAction = { SEND: 'send', CLOSE: 'close' } as const;

/** As the page of an AI room sends it. */
export interface AIAction {
  action?: unknown;
  data?: { interactId?: unknown; extData?: object; retry?: unknown };
  /** The page's number for it, which its answer bears. */
  key?: unknown;
}

export interface ResolvedAction extends CloseSignalInfo {
  signal: SignalRecord;
  closeSignal: SignalRecord;
}
