// Our own replacements for the native packages. They have the same names, and do what is possible on this system.
import { CrashReporter, type CrashParams } from './crashReporter';
import { setDefaultMic, setDefaultSpk } from './defaultDevices';
import { getDiskList } from './disk';
import { NaScs } from './longConnection';
import { decodeM3u8, encodeM3u8 } from './playlistCodec';

export const crashRptNode = new CrashReporter();
export const LCSClient = { NaScs };

const initCrash = (_appId: string, _name: string, record: CrashParams): number => crashRptNode.InitCrashRpt(record);

export default { utils: { getDiskList, decodeM3u8, encodeM3u8, setDefaultMic, setDefaultSpk, initCrash } };
