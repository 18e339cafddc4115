// The members whose value the proxy works out itself.
import { write, writeError } from '../log';
import type { PageApi } from '../pageApi';
import { CommonDataStorage, StorageKey } from './storage';

type HostData = PageApi['CommonData'];

/** Only the client's own data has these members, so callers check whether they exist. */
type HostOnly =
  | 'getScoreStatus'
  | 'setScoreStatus'
  | 'getIsPowerMode'
  | 'getSanSDKInitData'
  | 'setSanSDKInitData'
  | 'getLbpSignalPath'
  | 'getGrayConfig'
  | 'getEnterRoomConfig'
  | 'getThemePathById';

export type LessonData = Omit<HostData, HostOnly> & Partial<Pick<HostData, HostOnly>>;

/**
 * The readers ask target for a raw value and proxy for one that another reader or the memo should
 * answer. Asking proxy for the reader's own name would start the same reader again without end.
 */
export function readersOf(target: LessonData, proxy: LessonData): Record<string, () => unknown> {
  const path = location.pathname;
  const say = (name: string, text: string, ...values: unknown[]): void =>
    write(`[CommonData]: function = ${name} ${text}`, path, ...values);

  // Wraps a reader so that an error is logged and answered by otherwise. That replacement runs
  // outside the try, so an error thrown there reaches whoever read the member.
  const guarded =
    (name: string, read: () => unknown, otherwise: () => unknown, text = '出错') =>
    (): unknown => {
      try {
        return read();
      } catch (error) {
        writeError(`[CommonData]: function = ${name} ${text}`, path, error);
        return otherwise();
      }
    };

  // A falsy id from the client, such as 0, gives way to the stored one. If the client's getter
  // throws, otherwise answers instead: for the uid that is the stored text, for the numeric ids it
  // is 0.
  function idReader(
    name: 'getUid' | `get${'Lesson' | 'Course' | 'LiveRoom'}Id`,
    stored: () => unknown,
    otherwise = stored,
  ) {
    const read = (): unknown => {
      const own = target[name]();
      const id = own || stored();
      say(name, own ? 'from CommonData' : 'from localStorage', id);
      return id;
    };
    return guarded(name, read, otherwise);
  }
  // A missing key reads as null, which Number turns into 0, the same value as an unset id.
  const storedNumber = (key: string) => (): number => Number(CommonDataStorage.getItem(key));
  const zero = (): number => 0;

  /** ENABLE_NSOCK counts as off when the client has no record of switches. */
  function connection(): object {
    // Taking the member from the proxy already runs the client's getter, and the call below just
    // fetches the result. On an older client the name is undefined and the optional call skips it.
    const { getGrayConfig } = proxy;
    if (!getGrayConfig) write('[CommonData]: 老端是不存在 getGrayConfig 方法的', path);
    // Nothing but the boolean true switches it on; 1 or the text true counts as off.
    const ENABLE_NSOCK = getGrayConfig?.()?.ENABLE_NSOCK === true;
    // The spread makes a new object, so the flag is not written into the client's record, and it
    // comes last to win over a member of the same name.
    const record = { ...target.getScSData(ENABLE_NSOCK ? 'nsock' : 'websocket'), __FECONFIG__: { ENABLE_NSOCK } };
    say('getScSData', `from CommonData (ENABLE_NSOCK ${ENABLE_NSOCK ? 'OPEN' : 'CLOSE'})`, record);
    return record;
  }

  function unlisted(): object {
    const uid = proxy.getUid();
    return { studentUid: uid, pullAddress: uid, studentName: '' };
  }

  function myData(): object {
    const [uid, users] = [proxy.getUid(), proxy.getUserList() ?? []];
    // The uid may be a text from the page storage while the list holds numbers, so both sides are
    // compared as texts: 123 matches "123".
    const me = users.find(({ studentUid }) => String(studentUid) === String(uid));
    if (!me)
      say('getMyData', '出错', users.length === 0 ? 'userList 为空 可能有问题' : '找不到自己 pullAddress 可能有问题');
    // A pupil who is not in the list still gets a record with the uid, the same one that is used
    // when the lookup fails.
    return me ?? unlisted();
  }

  return {
    getUid: idReader('getUid', () => CommonDataStorage.getItem(StorageKey.uid)),
    getLessonId: idReader('getLessonId', storedNumber(StorageKey.lessonId), zero),
    getCourseId: idReader('getCourseId', storedNumber(StorageKey.courseId), zero),
    getLiveRoomId: idReader('getLiveRoomId', storedNumber(StorageKey.liveRoomId), zero),
    getTraceID: () => '',
    getScSData: guarded(
      'getScSData',
      connection,
      () => ({ __FECONFIG__: { ENABLE_NSOCK: false } }),
      '出错, scsData 获取有问题',
    ),
    getMyData: guarded('getMyData', myData, unlisted),
  };
}
