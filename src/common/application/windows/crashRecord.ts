import { UpLoad } from '@/common/monitor';
import { CRASH_TYPE, VERSION, type CR_TYPE } from '@/enum/crash';

interface Crash {
  cr: CR_TYPE;
  /** What has crashed. */
  elename: string;
  elereason?: string;
}

/** Reports a crash in a class to the school at once. */
export const recordCrash = (crash: Crash, eleversion: VERSION = VERSION.new): void =>
  UpLoad.startDetection({
    loop: -1,
    extendData: { ...crash, eletype: CRASH_TYPE.IN_CLASS, eleversion },
  });
