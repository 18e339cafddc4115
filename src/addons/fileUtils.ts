import natives from './natives';

const { getDiskList, decodeM3u8, encodeM3u8, setDefaultMic, setDefaultSpk } = natives.utils;

/** Files, disks and devices by the names that the client uses. Members of the native package itself come first. */
const fileUtils = {
  GetDiskList: getDiskList,
  m3u8Decode: decodeM3u8,
  m3u8Encode: encodeM3u8,
  setDefaultMic,
  setDefaultSpk,
  ...natives,
};

export default fileUtils;
