import { pageStorage } from '../../shell/storage';
import { homeAppStore } from '../../shell/store';

/** The check counts only for the present version of the client. */
const key = () => `IS_DEVICE_TESTED${homeAppStore.getters.versionCode ?? ''}` as const;

export const isDeviceTested = (): boolean => pageStorage.get(key()) === 'true';

export const setDeviceTested = (): void => pageStorage.set(key(), 'true');
