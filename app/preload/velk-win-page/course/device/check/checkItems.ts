// The texts, icons and log lines of the check's three steps.
import { Mic, MicOff, VideoOff, Volume2, VolumeX, Webcam } from '@lucide/vue';

/**
 * The numbers also serve as indexes: `checkItems[device]` and `deviceTestStatus[device]` rely on
 * them, and the order of the entries here is the order in which the devices are tested. A new
 * device needs the next free number and an item at the same place in `checkItems`.
 */
export const TestDevice = { SPEKER: 0, RECORDER: 1, CAMERA: 2 } as const;
export type TestDevice = (typeof TestDevice)[keyof typeof TestDevice];

/**
 * How far the whole check has come, while `TestStatus` is kept for each device. It goes from
 * TESTED back to TESTING when failed devices are tested again.
 */
export const TestProgress = { NOT_TEST: 0, TESTING: 1, TESTED: 2 } as const;
export type TestProgress = (typeof TestProgress)[keyof typeof TestProgress];

/**
 * A device stays FAILED while the pupil moves on to the next one. That is how the result page
 * still knows about it.
 */
export const TestStatus = { NOT_TEST: 0, TESTING: 1, SUCCESSED: 2, FAILED: 3 } as const;
export type TestStatus = (typeof TestStatus)[keyof typeof TestStatus];

/**
 * `devices` and `byDefault` must be names of fields in `Devices`, because the step reads
 * `data[item.devices]` and `data[item.byDefault]`. `as const` keeps them as literal types, so a
 * misspelt name fails to compile there.
 */
const speaker = {
  name: '扬声器',
  icon: Volume2,
  failedIcon: VolumeX,
  kind: 'speak',
  storageKey: 'speakerId',
  devices: 'spkDevices',
  byDefault: 'defaultSpkId',
  question: ['是否可以听到声音？'],
  loadingText: '扬声器检测中...',
  failureTitle: '扬声器异常，请检查以下几项内容',
  hints: ['1. 声音是否打开并调高', '2. 外置扬声器或耳机连接是否正确'],
  moveOn: '下一项',
  lines: {
    shown: '',
    usable: '【设备检测】点击扬声器可用打点',
    unusable: '【设备检测】点击扬声器不可用打点',
    failureShown: '【设备检测】扬声器检测异常页展现打点',
    movedOn: '【设备检测】扬声器异常点击下一项打点',
    retried: '【设备检测】扬声器重新检测点击打点',
    closed: '【设备检测】在扬声器检测页面关闭打点',
    closedFailed: '【设备检测】在扬声器检测失败页面关闭打点',
    switchFailed: '【设备检测】切换扬声器失败',
  },
} as const;

/**
 * `kind` selects the key under which `sendDeviceChoice` hands on the chosen id, so it has to be
 * one of `DeviceKind`.
 */
const recorder = {
  name: '麦克风',
  icon: Mic,
  failedIcon: MicOff,
  kind: 'mic',
  storageKey: 'recorderId',
  devices: 'micDevices',
  byDefault: 'defaultMicId',
  question: ['大声说话', '是否可以看见声音跳动，并听到自己声音？'],
  loadingText: '麦克风检测中...',
  failureTitle: '麦克风异常，请检查以下几项内容',
  hints: ['1. 麦克风接口是否连接正常', '2. 请调大麦克风音量，并靠近麦克风讲话'],
  moveOn: '下一项',
  lines: {
    shown: '【设备检测】麦克风检测展现打点',
    usable: '【设备检测】点击麦克风可用打点',
    unusable: '【设备检测】点击麦克风不可用打点',
    failureShown: '【设备检测】麦克风检测异常页展现打点',
    movedOn: '【设备检测】麦克风异常点击下一项打点',
    retried: '【设备检测】麦克风异常重写检测点击打点',
    closed: '【设备检测】在麦克风检测页面关闭打点',
    closedFailed: '【设备检测】在麦克风检测失败页面关闭打点',
    switchFailed: '切换麦克风失败',
  },
} as const;

/**
 * The step uses this `storageKey` only off macOS. The camera is last in every queue, so moving on
 * from it ends the check.
 */
const camera = {
  name: '摄像头',
  icon: Webcam,
  failedIcon: VideoOff,
  kind: 'camera',
  storageKey: 'cameraId',
  devices: 'cameraDevices',
  byDefault: 'defaultCameraId',
  question: ['是否可以看到自己？'],
  loadingText: '摄像头检测中...',
  failureTitle: '摄像头异常，请检查以下几项内容',
  hints: ['1. 摄像头接口是否连接正常', '2. 摄像头驱动是否正常'],
  moveOn: '跳过',
  lines: {
    shown: '【设备检测】摄像头检测展现打点',
    usable: '【设备检测】点击摄像头可用',
    unusable: '【设备检测】点击摄像头不可用打点',
    failureShown: '【设备检测】摄像头检测异常页展现打点',
    movedOn: 'errorNextLog',
    retried: '【设备检测】摄像头重新检测点击打点',
    closed: '【设备检测】在摄像头检测页面关闭打点',
    closedFailed: '【设备检测】在摄像头检测失败页面关闭打点',
    switchFailed: '',
  },
} as const;

/** In the order of `TestDevice`. */
export const checkItems = [speaker, recorder, camera] as const;
