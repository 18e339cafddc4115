import type { Container } from '@/business/container/Container';
import type { ContainerConfig, ContainerFailure } from '@/business/container/types';
import type { ContainerSignalType } from '@/enum/signal';
import type { SignalRecord } from '../types';

/** The signals that a package consumes, as its `container-signal.json` lists them. */
export interface SignalConfig {
  signalNo: { signo: number; type: ContainerSignalType }[];
  [field: string]: unknown;
}

export interface ContainerDescription extends ContainerConfig {
  /** Folder of the resources that the package's code works with. */
  resourcePath: string;
  resourceSplit: number;
  /** Set when the container is registered. */
  signalConfig?: SignalConfig;
}

export interface ConsumeRecord {
  container: Container;
  signalType: ContainerSignalType;
  signal: SignalRecord;
  conf: ContainerDescription;
  consumeId: string;
  /** The signals that arrived together also turn the container on to a later page, so nobody will look at this one. */
  isPast: boolean;
}

export interface Consumed extends Pick<ConsumeRecord, 'container' | 'signalType' | 'signal'> {
  /** Only for a reset or a close: when one of these fails, no error hook runs. */
  failure?: ContainerFailure;
}

export interface SignalHook {
  /** Called as soon as the signal arrives. The signal waits until this has ended, even if it fails. */
  signalArrived?(record: ConsumeRecord): unknown;
  /** The signal is carried out only if this calls `next` before it ends, or if it fails. */
  beforeSignalHandled?(record: ConsumeRecord, next: () => void): unknown;
  afterSignalHandled?(consumed: Consumed): unknown;
  errorSignalHandled?(failure: ContainerFailure): unknown;
}

/** The container that takes a signal, and the signal that closes what it opens. */
export interface CloseSignalInfo {
  name: string;
  sourceType: number;
  signalType: ContainerSignalType;
  /** 0 if the package has no such signal. */
  closeSignalNo: number;
  closeSignalType: ContainerSignalType;
}

export const IAISignalAction = { SEND: 'send', CLOSE: 'close' } as const;

/** The request of an AI room's page to play or close an interaction. */
export interface AIAction {
  action?: unknown;
  data?: { interactId?: unknown; extData?: object; retry?: unknown };
  /** The page's own number for the request. The answer repeats it. */
  key?: unknown;
}

export interface ResolvedAction extends CloseSignalInfo {
  signal: SignalRecord;
  closeSignal: SignalRecord;
}
