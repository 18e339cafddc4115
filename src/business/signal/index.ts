export { handleIgnoreSignal } from './common/ignoreRules';
export { SignalFilter, signalFilter } from './common/SignalFilter';
export { dataOf } from './common/signalData';
export { type NumberedSignal, SignalManager } from './common/SignalManager';
export { LegacySignalManager } from './LegacySignalManager';
export { SIGNAL_FILE, SignalStore, SignalStoreDataMode, SignalV3Type } from './localSignalPlayer/SignalStore';
export { SignalPlayerManager, signalPlayerManager, signalPlayerManager as default } from './SignalPlayerManager';
export type { BatchOptions, RouterConfig, SignalData, SignalRecord } from './types';
