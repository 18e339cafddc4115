// How the school's services write numbers and lists. In PHP, a number easily becomes text, and a list with gaps is sent
// as a record. Pages and the main process read answers through this file.

/** Fields that are compared with numbers, or whose 0 means no. Ids, titles and phone numbers stay as they are sent. */
const numeric: ReadonlySet<string> = new Set([
  // Of several services.
  ...['errNo', 'type', 'status', 'match', 'startTime', 'endTime', 'stopTime'],
  // The pupil and the login.
  ...['sex', 'isLogin', 'spamType'],
  // Timetable, courses and their actions.
  ...['lessonStatus', 'courseStatus', 'isMixRoom', 'isHide', 'isDefault', 'hasMore', 'index', 'isExpand'],
  ...['current', 'isMinor', 'showType', 'show', 'inMore', 'screenType', 'subjectId'],
  // Materials.
  ...['fileType', 'folderType', 'lessonType'],
  // Recorded lessons and their downloads.
  ...['isRhLesson', 'isMvpCourse', 'screenSwitch', 'liveStage', 'expireFlag', 'videoExpire', 'videoTimeLength'],
  ...['m3u8Byte', 'downloadVideoByte', 'sourceType'],
  // The kind of teaching in a mixed room.
  'teachType',
  // Chat, questions, marks and tests.
  ...['time', 'videoTime', 'createTime', 'courseCredit', 'errorRed', 'signtime', 'titletype', 'timestamp'],
  ...['isSignCountLimited', 'isFirstAdd', 'userStatus', 'exerciseNum', 'topicType', 'hasquestionList'],
  // The long connection of a class. An interval of 0 turns its check off.
  ...['signAvailableTime', 'pingInterval', 'notePingInterval', 'checkInterval', 'checkNoteInterval', 'notePongTimeout'],
  ...['ackSyncInterval', 'ackNoteSyncInterval', 'scsNoteInterval', 'waitNotetime', 'atsTimerInterval'],
]);

const NUMBER = /^-?\d{1,15}(\.\d+)?$/;

function read(value: unknown, name: string): unknown {
  if (typeof value === 'string') return numeric.has(name) && NUMBER.test(value) ? Number(value) : value;
  if (Array.isArray(value)) return value.map((entry) => read(entry, ''));
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, read(entry, key)]));
}

/** Returns the answer with numbers where it has them as text. Call it once, where the answer arrives. */
export const withNumbers = <Answer>(answer: Answer): Answer => read(answer, '') as Answer;

/** Whether a service has sent a list here, which may be empty. */
export const isList = (value: unknown): boolean =>
  Array.isArray(value) ||
  (typeof value === 'object' && value !== null && Object.keys(value).every((key) => /^\d+$/.test(key)));

/** Returns all that a list holds as it was sent, such as an id of 0, or nothing if the service has not sent a list. */
export const valuesOf = (list: unknown): unknown[] => (isList(list) ? Object.values(list as unknown[]) : []);

/**
 * Returns the records or texts in a list, or none if the service has not sent a list. Empty entries are left out, so this
 * is not for lists whose places have a meaning, nor for numbers.
 */
export function listOf<Entry>(list: readonly Entry[] | null | undefined): Entry[];
export function listOf(list: unknown): unknown[];
export function listOf(list: unknown): unknown[] {
  return valuesOf(list).filter(Boolean);
}
