// The stores in one piece. @offered: the client itself imports each of these files directly.
export { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
export { krvLocalStorage } from './krvLocalStorage';
export { localData } from './localData';
export { memoryData } from './memoryData';

/** The groups of the store model. The state of the application has groups of its own, with more members. */
export const IAppStoreGroupEnum = {
  userInfo: 'userInfo',
  clientState: 'clientState',
  roomInfo: 'roomInfo',
  homeInfo: 'homeInfo',
} as const;
export type IAppStoreGroupEnum = (typeof IAppStoreGroupEnum)[keyof typeof IAppStoreGroupEnum];
