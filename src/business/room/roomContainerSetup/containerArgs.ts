// The arguments with which a container's page starts: facts about the class, and the places of the container's files.
import { sep } from 'node:path';
import type { Params } from '@/business/container/types';
import { isCocos, type RuntimeContainerConf } from '@/business/download/source-manager';
import type { ContainerDescription } from '@/business/signal/containers';
import { runtimeConfig } from '@/config/runtimeConfig';
import { appState } from '@/data/appState';
import { commonData } from '@/data/commonData';
import { host } from '@/shell';
import type { LectureConfig } from '../lecture/types';

/**
 * Joins what the course-ware says of a container with what the signal side needs to run it.
 */
export type RoomContainer = RuntimeContainerConf & ContainerDescription;

/**
 * Objects become JSON, so `{ a: 1 }` gives `{"a":1}`. Strings, numbers, undefined and also null
 * pass unchanged.
 */
const asText = (value: unknown): unknown => (typeof value === 'object' && value ? JSON.stringify(value) : value);

/** Returns the address of a course-ware folder for pages. They append to it, so a separator at the end stays. */
export function addressOf(path = ''): string {
  // An empty path stays empty and is not turned into an address.
  const address = path && host.session.fileUrl(path);
  return /[\\/]$/.test(path) && !address.endsWith('/') ? `${address}/` : address;
}

/**
 * An AI room takes its facts from the room state that its page has set, not from `commonData`. The
 * fixed values stand for what such a room does not have.
 */
function aiRoomArgs(): Params {
  const { courseId, lessonId, liveRoomId, isLowDevice, qualityCheck } = appState._getRoomState();
  const fixed = { groupId: 0, classId: 0, isPlayback: 0, isLBP: 0, policy: '', pathInfo: '', isAIClass: 1 };
  return { courseId, lessonId, liveRoomId, isLowDevice, qualityCheck, ...fixed };
}

/**
 * Here the flag is spelled `isLbp`, in AI rooms `isLBP`. Without a config, it and `isPlayback` are
 * undefined.
 */
const mixRoomArgs = (config: LectureConfig | undefined): Params => ({
  courseId: commonData.getCourseId(),
  lessonId: commonData.getLessonId(),
  liveRoomId: commonData.getLiveRoomId(),
  groupId: commonData.getGroupId(),
  classId: commonData.getClassId(),
  isPlayback: config?.isPlayBack,
  isLbp: config?.isLBP,
  policy: asText(commonData.getPolicy()),
  pathInfo: commonData.getPathInfo(),
  path: commonData.getStuExtData()?.path || '',
  pathMode: commonData.getPathMode(),
  isLowDevice: commonData.getLowDevice(),
  qualityCheck: commonData.getQualityCheck(),
  isAIClass: 0,
});

/**
 * Either the room state or the config can mark an AI room. Common data in the room state goes
 * before that in `commonData`. The paths at the end are empty because they depend on the single
 * container; `permanentArgs` replaces them for those that start with the lecture.
 */
export function containerArgs(config: LectureConfig | undefined): Params {
  const room = appState._getRoomState();
  const { uid } = appState._getUserState();
  const { appId, appVersionCode, appHost } = runtimeConfig;
  return {
    ...(room.isAI || config?.isAI ? aiRoomArgs() : mixRoomArgs(config)),
    uid,
    appId,
    ovvc: appVersionCode,
    plqvc: appVersionCode,
    vc: appVersionCode,
    host: appHost,
    cuid: uid,
    isHalfLive: false,
    isInApp: false,
    userRole: '2',
    classCommonData: asText(room.classCommonData || commonData.getClassCommonData()),
    signoData: {},
    interactui: 1,
    resourceSplit: 0,
    interactId: '',
    interactSourcePath: '',
    internalProgramPath: '',
  };
}

/** Further arguments for a container that starts with the lecture and not with a signal. */
export function permanentArgs(container: RoomContainer): Params {
  // For cocos types, `hdSourceCopy` decides: if set, `noCopyFile` is 0 and `bundleUrl` empty; if
  // false or absent, they are 1 and the address of `HDSourcePath`. Other types get neither key,
  // and their `resourceUrl` stays a plain path.
  const { sourceType, rootPath, resourcePath, resourceSplit, hdSourceCopy, HDSourcePath } = container;
  const cocos = isCocos(sourceType);
  return {
    ...(cocos && { noCopyFile: hdSourceCopy ? 0 : 1, bundleUrl: hdSourceCopy ? '' : addressOf(HDSourcePath) }),
    sourceType,
    resourceUrl: cocos ? addressOf(resourcePath) : resourcePath,
    resourcePath,
    internalProgramPath: `${rootPath}${sep}`,
    interactSourcePath: resourcePath,
    resourceSplit,
    isHalfTrue: true,
  };
}
