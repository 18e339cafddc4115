import { conf } from '../../shell/conf';
import { homeAppStore } from '../../shell/store';
import { log } from './log';

/** The keys under which the pages of the class look for the choices. */
const keys = {
  mic: 'keqian_devcie_test_mic',
  speak: 'keqian_devcie_test_speak',
  camera: 'keqian_devcie_test_camera',
} as const;

export type DeviceKind = keyof typeof keys;

/** From this version on the client shares data between its pages. */
const OLDEST_CLIENT = 485;

/** Hands a choice on to the pages of the class. */
export function sendDeviceChoice(id: string, kind: DeviceKind): void {
  const { versionCode } = homeAppStore.getters;
  log(`设备检测CacheSharedData ${versionCode} ${id} ${kind}`);
  if (!id || !(Number(versionCode) >= OLDEST_CLIENT)) return;
  // Without `cover`, the other two choices are kept.
  const record = { data: { [keys[kind]]: id }, config: { cover: false } };
  log(`课前设备检测调用action CacheSharedData${JSON.stringify(record)}`);
  conf.KCefClient.invokeMethod('CacheSharedData', record);
}
