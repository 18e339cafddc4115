// One recorded lesson of each kind, and the records with which a page asks the client to download them.
import { areas, segmentsOf, type VideoName, videos } from './media/videos';
import { hosts } from './names';
import { sidePackages } from './recordedRoom';
import { DAY, lessonById, lessonsOf, termOf } from './world';

export interface RecordedRoom {
  liveRoomId: number;
  /** 1 is the class itself, 2 the tutor's room before it, 3 the one after it. */
  liveStage: 1 | 2 | 3;
  video: VideoName;
}

export interface Recording {
  lessonId: number;
  /** 1 if course-ware and teacher are played as separate pictures. */
  isThree: 0 | 1;
  /** 1 if the lesson was recorded in a mixed room, and is played in such a room. */
  integrateRoomCheck: 0 | 1;
  rooms: readonly RecordedRoom[];
}

export const recordings = {
  single: {
    lessonId: 7101,
    isThree: 0,
    integrateRoomCheck: 0,
    rooms: [{ liveRoomId: 8110, liveStage: 1, video: 'fractions' }],
  },
  threeSplit: {
    lessonId: 7102,
    isThree: 1,
    integrateRoomCheck: 0,
    rooms: [
      { liveRoomId: 8120, liveStage: 1, video: 'comparing' },
      { liveRoomId: 8121, liveStage: 2, video: 'warmUp' },
      { liveRoomId: 8122, liveStage: 3, video: 'review' },
    ],
  },
  mixedRoom: {
    lessonId: 7103,
    isThree: 0,
    integrateRoomCheck: 1,
    rooms: [{ liveRoomId: 8130, liveStage: 1, video: 'adding' }],
  },
} as const satisfies Record<string, Recording>;

/** The address of the folder with a video's playlists and segments. */
export const videoBase = (video: VideoName): string => `https://${hosts.static}/recordings/${video}/`;
/** The address of the encoded playlist, which the client downloads. */
export const playlistUrl = (video: VideoName): string => `${videoBase(video)}${video}.m3u8`;
/** The address of the plain playlist, for players that play from the network. */
export const streamUrl = (video: VideoName): string => `${videoBase(video)}stream.m3u8`;

/** The course's notes, as a page names them when it asks for their download. */
export const notes = {
  url: `https://${hosts.static}/recordings/notes.txt`,
  name: '分数课堂笔记.txt',
  content:
    '分数\n\n一、分母是平均分成的份数，分子是取出的份数。\n二、分母相同，分子大的分数大。\n三、同分母分数相加：分母不变，分子相加。\n',
};

const rectangle = ({ x, y, width, height }: typeof areas.teacher): string => [x, y, width, height].join(',');

/** JSON text. Each rectangle is "x,y,width,height" in pixels of the frame. */
export const scissorInfo = JSON.stringify({
  lecture_rect: rectangle(areas.courseware),
  teacher_rect: rectangle(areas.teacher),
});

const setting = (name: string, value: object) => ({ name, valid: 1, value: JSON.stringify(value) });

/** How the mixed room was set up. */
export const mixedRoom = {
  appId: 'korvani',
  courseware: {
    interactConf: JSON.stringify({
      teach_type: setting('授课类型', { teachType: 2 }),
      courseware_ratio: setting('课件比例', { cwRatio: '4:3' }),
    }),
    styleConf: JSON.stringify({ speed_switch: { show_switch: 1 } }),
  },
  bizLine: JSON.stringify({ bizType: 1 }),
};

const mixedRoomFields = (video: VideoName) => ({
  mixRoomPlayBackData: {
    appId: mixedRoom.appId,
    scissorInfo,
    videoAddress: streamUrl(video),
    courseware: mixedRoom.courseware,
    skin: {},
  },
  ...sidePackages,
  bizLine: mixedRoom.bizLine,
});

export const recordingOf = (lessonId: unknown): Recording | undefined =>
  Object.values(recordings).find((recording) => recording.lessonId === Number(lessonId));

/** A room as the school lists it among a lesson's videos. */
export const videoEntry = ({ liveRoomId, liveStage, video }: RecordedRoom) => ({
  liveRoomId,
  liveStage,
  liveRoomName: videos[video].title,
  lessonVideo: playlistUrl(video),
  m3u8Byte: segmentsOf(video).reduce((sum, { content }) => sum + content.length, 0),
});

/**
 * Returns what a page passes to `startDownload`. If the lesson has several rooms, the client downloads that of the
 * class.
 */
export function downloadTask(recording: Recording, uid: number, id = String(recording.lessonId)) {
  const { lessonId, isThree, integrateRoomCheck, rooms } = recording;
  const { course, name: title, start } = lessonById(lessonId)!;
  const term = termOf(course);
  const files = rooms.map(videoEntry).map((entry) => ({
    id: lessonId + entry.liveRoomId,
    type: 1,
    url: entry.lessonVideo,
    fileSize: entry.m3u8Byte,
    ...entry,
  }));
  const inClass = rooms.findIndex(({ liveStage }) => liveStage === 1);
  const [file, { video }] = [files[inClass], rooms[inClass]];
  const { seconds } = videos[video];
  const listsRooms = rooms.length > 1 || integrateRoomCheck === 1;
  return {
    id,
    type: rooms.length > 1 ? 2 : 1,
    url: file.url,
    extInfo: {
      courseId: course.id,
      courseName: course.name,
      courseSize: lessonsOf(course).length,
      courseStartTime: term.start,
      courseStopTime: term.stop,
      mainTeacherName: course.teacher.name,
      uid,
      channel: 1,
      lessonId,
      lessonID: lessonId,
      lessonName: title,
      lessonTitle: title,
      title,
      startTime: start,
      videoTimeLength: seconds,
      valueDate: term.stop + 60 * DAY,
      isThree,
      isMvpCourse: 0,
      integrateRoomCheck,
      fileSize: file.fileSize,
      VideoSize: Math.ceil(files.reduce((sum, { fileSize }) => sum + fileSize, 0) / 2 ** 20),
      liveRoomId: listsRooms ? null : file.liveRoomId,
      files: listsRooms ? files : [],
      currentDownloadFile: listsRooms ? file : {},
      ...(integrateRoomCheck === 1 && mixedRoomFields(video)),
    },
  };
}
