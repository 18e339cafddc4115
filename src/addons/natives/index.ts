// Our own in place of the native packages: they do what can be done on this system, under the names of the natives.
import { CrashReporter, type CrashParams } from './crashReporter';
import { setDefaultMic, setDefaultSpk } from './defaultDevices';
import { getDiskList } from './disk';
import { NaScs } from './longConnection';
import { decodeM3u8, encodeM3u8 } from './playlistCodec';

export const crashRptNode = new CrashReporter();
export const LCSClient = { NaScs };

const initCrash = (_appId: string, _name: string, record: CrashParams): number => crashRptNode.InitCrashRpt(record);

export default { utils: { getDiskList, decodeM3u8, encodeM3u8, setDefaultMic, setDefaultSpk, initCrash } };
