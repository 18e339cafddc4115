import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { PERFROMANCE_UPLOAD_CONFIG } from '@/config/coreConfig';

/** Returns a new record of the remote switches with which every run begins. They hold until the school has answered. */
export const initLocalDataKey = () => ({
  [GRAY_SWITCH_KEYS.ENABLE_NSOCK]: 0,
  [GRAY_SWITCH_KEYS.PLQAPMSWITCHELE]: {
    name: GRAY_SWITCH_KEYS.PLQAPMSWITCHELE,
    match: 1,
    val: { ...PERFROMANCE_UPLOAD_CONFIG },
  },
  [GRAY_SWITCH_KEYS.MEDIASDK_WEBRTCAUDIO]: 0,
  [GRAY_SWITCH_KEYS.UPLOADLOG_CONFIG]: { time: 0, lock: 0 },
  [GRAY_SWITCH_KEYS.ENABLE_AI]: 1,
  [GRAY_SWITCH_KEYS.ZUZEVOZ_OPTIMIZE]: { open: 0, cosCpy: 0, preDownload: 0, classStep: 0 },
});
