export { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
export { appState, IAppStoreGroupEnum } from './appState';
export { dataService } from './dataService';
export { krvLocalStorage } from './krvLocalStorage';
export { localData } from './localData';
export { memoryData } from './memoryData';
export { initLocalDataKey } from './startRecord';
