// One object for the lesson's data, whether the client gives the page its own or not.
import { redact } from '@/logger/redact';
import { write, writeError, writeWarning } from '../log';
import { readersOf, type LessonData } from './readers';

/** Getters whose value does not change during a lesson. */
export const MEMO_WHITELIST: readonly string[] = [
  'getAppId',
  'getBaseData',
  'getQualityCheck',
  'getUid',
  'getUiConfig',
  'getVersionName',
  'getVersionCode',
  'getCourseId',
  'getCurrentRoom',
  'getClassId',
  'getCocosCoursePath',
  'getClassCommonData',
  'getEnterRoomConfig',
  'getMixRoomVideoInfo',
  'getSignalrestore',
  'getStuExtData',
  'getStreamRoomId',
  'getScSData',
  'getScissorInfo',
  'getStreamConf',
  'getScoreStatus',
  'getGrayConfig',
  'getPolicy',
  'getPathInfo',
  'getPathMode',
  'getLessonId',
  'getLiveStage',
  'getLessonName',
  'getLiveRoomExtraInfo',
  'getLbpSignalPath',
  'getRoomInfoData',
  'getToken',
  'getTeachingType',
  'getVideoUrl',
];

/**
 * readThrough logs an empty text in place of the value for these names. The values themselves
 * still go to the caller and into the memo.
 */
const SECRET = ['getToken', 'getStreamConf'];

/**
 * Members with equal counts stay in the order of their first read, since a Map keeps insertion
 * order and the sort is stable.
 */
const sorted = (counts: Map<string, number>) =>
  [...counts].map(([key, count]) => ({ key, count })).sort((a, b) => b.count - a.count);

const count = (counts: Map<string, number>, name: string): void => void counts.set(name, (counts.get(name) ?? 0) + 1);

/** A whitelisted getter runs as soon as its name is read. The function that the caller gets only returns the value. */
export function createCommonDataProxy(source: object, whitelist: readonly string[]) {
  const target = source as LessonData;
  const memo = new Map<string, unknown>();
  const [reads, hits] = [new Map<string, number>(), new Map<string, number>()];
  // A path of /mix-room-live/room.html becomes mix-room-live/room, because replace with a text
  // changes just the first match.
  const page = location.pathname.replace('.html', '').replace('/', '');

  // A falsy value is handed out but not kept, so an id that is still 0 is asked for again at the
  // next read. The returned function holds the value itself and gives the same answer however late
  // it is called.
  function hold(name: string, value: unknown): () => unknown {
    if (value && whitelist.includes(name)) memo.set(name, value);
    return () => value;
  }

  // Missing members, values that are not functions and functions with parameters are returned
  // untouched. The check uses length, which counts an optional TypeScript parameter but not one
  // with a default value.
  function readThrough(name: string, member: unknown): unknown {
    const who = `page = ${page} function = ${name}`;
    if (!member) writeWarning(`[CommonData] ${who} 不代理：因为属性不存在`);
    else if (typeof member !== 'function') writeWarning(`[CommonData] ${who} 不代理：因为不是函数`);
    else if (member.length > 0) writeWarning(`[CommonData] 不代理 ${who} 不代理：因为函数方法有入参`);
    else {
      try {
        // The getter runs with the source as this, so what it reads from its own object is neither
        // counted nor remembered.
        const value: unknown = member.call(target);
        write(`[CommonData] ${who} 从端获取的值 =`, SECRET.includes(name) ? '' : value);
        return hold(name, value);
      } catch (error) {
        writeError(`[CommonData] ${who} 出错`, error);
        // The null is not put into the memo, so the next read tries the getter again.
        return () => null;
      }
    }
    return member;
  }

  const proxy = new Proxy(target, {
    get(_, name): unknown {
      if (typeof name === 'symbol') return Reflect.get(target, name);
      count(reads, name);
      // A remembered value wins even after a setter has changed the source, since setters pass
      // through without touching the memo.
      if (memo.has(name)) {
        count(hits, name);
        return () => memo.get(name);
      }
      // Readers come before the source. hasOwn keeps inherited names such as toString from being
      // taken for one.
      if (Object.hasOwn(readers, name)) return hold(name, readers[name]());
      const member: unknown = Reflect.get(target, name);
      return whitelist.includes(name) ? readThrough(name, member) : member;
    },
  });
  // The proxy and its readers need each other. This works because readersOf merely stores the
  // proxy; reading a member from it before this line has finished would throw, as readers is not
  // yet set.
  const readers = readersOf(target, proxy);

  /** Lists how often each member was read, and how many of these reads the memo answered. */
  function countSort() {
    // Reads minus hits gives the remote count, and the lists cover setters and members with
    // readers too. The token is dropped from the current values by name, and the rest goes through
    // redact.
    const all = sorted(reads);
    return {
      current: redact(Object.fromEntries([...memo].filter(([name]) => name !== 'getToken'))),
      all,
      memery: sorted(hits),
      remote: all.map(({ key, count }) => ({ key, count: count - (hits.get(key) ?? 0) })),
    };
  }
  return { proxy, countSort };
}
