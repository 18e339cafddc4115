// The tracking SDK: reports what a pupil does in a page, by rules that the school publishes.
import { TrackingSdk } from './TrackingSdk';
import { tracked } from './types';

export { debugConsole } from './DebugConsole';
export { desensitizeCol, encryptCol } from './masking';
export type { TrackingSdk } from './TrackingSdk';
export type { SdkConfig, TrackRule } from './types';

export const tracking = new TrackingSdk();

void tracking.sm.$platform.probeNative();
const { __bd_zpID: zpID, __bd_env: env } = tracked;
if (zpID) {
  tracking.configAuto({ zpID, env, debug: env === 'development' });
  tracking.init(true);
}
