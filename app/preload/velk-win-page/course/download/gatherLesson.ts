// Gathers everything that the offline players need to know about a lesson. They cannot get anything later.
import { omit } from 'lodash-es';
import { listOf } from '@/enum/answers';
import { MIXED_ROOM, type RequestedLesson } from '@kit/playback/lessons';
import { $api } from '../../shell/api';
import { conf } from '../../shell/conf';
import type { Row } from './rows';

export interface CourseFields {
  courseId: string;
  courseName?: string;
  /** How many lessons the course has. */
  courseSize: number;
  // Seconds since 1970.
  expireTime?: number;
  courseStartTime?: number;
  courseStopTime?: number;
}

interface Packages {
  liveRoomIdList?: unknown[];
  sourceList?: { sourceType?: number }[];
}

// Only mixed rooms need these two answers, so for other lessons they may be empty.
interface EnterReply {
  initroom?: { streamConf?: { appId?: string }; studentTplConf?: object } | null;
}

interface PreReply {
  init?: { roomInfo?: { liveRoomId?: number }; switchConfig?: { name?: string; configVal?: string }[] } | null;
  preloading?: {
    mixRoomVideoInfo?: { transparentJson?: string; videoAddress?: string };
    courseWare?: Packages[];
  } | null;
}

const UI_CONFIG = 9;
const THEME_ROOM = 11;

/** These fields describe the download itself, so no service may set them. */
const ofTask = ['id', 'type', 'url', 'extInfo', 'uid'];

function packageOf(kind: number, { init, preloading }: PreReply): object {
  const room = init?.roomInfo?.liveRoomId;
  const isOfRoom = ({ liveRoomIdList }: Packages) => listOf(liveRoomIdList).some((id) => String(id) === String(room));
  const packages = room && listOf(preloading?.courseWare).find(isOfRoom);
  return (packages && listOf(packages.sourceList).find(({ sourceType }) => sourceType === kind)) || {};
}

/** Throws if a service does not answer, or does not know the room that the lesson needs. */
export async function gatherLesson(course: CourseFields, row: Row): Promise<RequestedLesson> {
  const { lessonInfo, videoInfo, screenConfig } = row;
  const { courseId } = course;
  const { lessonId } = lessonInfo;
  if (!videoInfo) throw new Error(`the lesson ${lessonId} has no video`);

  const { playbackInfo } = (await $api.playbackinfo<{ playbackInfo?: object } | null>({ lessonId, courseId })) ?? {};
  const { initroom } = (await $api.classroomEnter<EnterReply | null>({ courseId, lessonId })) ?? {};
  const pre =
    (await $api.classroomPrePost<PreReply | null>({
      ...{ courseId, lessonId, product: 'tovrel', os: 'win', lcsversion: 6, protoVersion: 2 },
      approuter: `${conf.OFFLINE_MIX_URL}?courseId=${courseId}&playbackDownload=1`,
    })) ?? {};
  // Nobody can add these records later, and a mixed room would show neither its course-ware nor its teacher.
  if (lessonInfo.isRhLesson === MIXED_ROOM && !(initroom && pre.init && pre.preloading))
    throw new Error(`the services know no room of the lesson ${lessonId}`);
  const { mixRoomVideoInfo, courseWare } = pre.preloading ?? {};

  const lesson = {
    isThree: screenConfig?.screenSwitch,
    ...course,
    ...lessonInfo,
    fileSize: videoInfo.downloadVideoByte,
    valueDate: videoInfo.videoExpire,
    videoTimeLength: videoInfo.videoTimeLength,
    ...playbackInfo,
    mixRoomPlayBackData: {
      appId: initroom?.streamConf?.appId ?? '',
      scissorInfo: mixRoomVideoInfo?.transparentJson ?? '',
      videoAddress: mixRoomVideoInfo?.videoAddress ?? '',
      courseware: initroom?.studentTplConf ?? {},
      skin: listOf(courseWare)[0] ?? {},
    },
    uiConfigData: packageOf(UI_CONFIG, pre),
    themeConfigData: packageOf(THEME_ROOM, pre),
    integrateRoomCheck: lessonInfo.isRhLesson,
    bizLine: listOf(pre.init?.switchConfig).find(({ name }) => name === 'bizLine')?.configVal ?? '',
  };
  return omit(lesson, ofTask);
}
