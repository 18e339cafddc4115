import { UpLoad } from '@/common/monitor';
import { CRASH_TYPE, VERSION, type CR_TYPE } from '@/enum/crash';

interface Crash {
  cr: CR_TYPE;
  /** What has crashed. */
  elename: string;
  elereason?: string;
}

/** Tells the school at once what has crashed in a class. */
export const recordCrash = (crash: Crash, eleversion: VERSION = VERSION.new): void =>
  UpLoad.startDetection({
    loop: -1,
    extendData: { ...crash, eletype: CRASH_TYPE.IN_CLASS, eleversion },
  });
