export { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
export { krvLocalStorage } from './krvLocalStorage';
export { localData } from './localData';
export { memoryData } from './memoryData';
