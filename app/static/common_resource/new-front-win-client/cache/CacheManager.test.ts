// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { watchedShare } from '@kit/playback/lessons';
import { store } from '../store';
import { CacheManager } from './CacheManager';
import { playbackAddress } from './openLesson';

type Answer = (answer: object) => void;

/** A manager of pupil 7, whose client holds these records and cannot delete the lesson "stuck". */
function listing(...records: object[]) {
  const calls: unknown[] = [];
  let fileList = records as { id: string }[];
  class FileManager {
    getLectureTotalCache = (_: object, answer: Answer) => answer({ code: 200, data: { fileList } });
    removeLecture({ fileList: ids }: { fileList: string[] }, answer: Answer) {
      calls.push(['remove', ids]);
      // The answer names the deleted ids. If "stuck" was requested, it is shorter than the
      // request, which makes deleteFiles read the lists again.
      const data = ids.filter((id) => id !== 'stuck');
      fileList = fileList.filter(({ id }) => !data.includes(id));
      answer({ code: 200, data });
    }
  }
  class LectureDownloadManager {
    stopDownload = (id: string) => calls.push(['stop', id]);
  }
  const manager = new CacheManager({ FileManager, LectureDownloadManager } as never, () => '7');
  // Needs no await: a Promise runs its executor at once and this client answers synchronously, so
  // the lists are filled before listing returns.
  void manager.getCacheFiles();
  return { manager, lists: manager.lists, calls };
}

const whole = { courseId: 900, current: 9, total: 9 };
const stored = (key: string): unknown => JSON.parse(localStorage.getItem(key)!);

beforeEach(() => localStorage.clear());

// In the first row, 100 of 400 is 25%, and the sizes follow VideoSize: 300 in total, 75.0 of it
// loaded. The second row guards the rounding: 0.29 * 100 is slightly below 29 in floating point,
// and cutting it off would give 28. In the last row, a total of 0 must give 0%, not NaN.
test.for([
  [
    { current: 100, total: 400, VideoSize: 300 },
    { current: '75.0', total: 300, progress: '25%', cacheStatus: 2 },
  ],
  [{ current: 29, total: 100, VideoSize: 1 }, { progress: '29%' }],
  [
    { current: 0, total: 2.5 * 2 ** 20 },
    { current: '0.0', total: 3, VideoSize: 3, progress: '0%', cacheStatus: 5 },
  ],
  [
    { current: 0, total: 0, VideoSize: 30, status: 2 },
    { current: '0.0', total: 30, progress: '0%', cacheStatus: 5 },
  ],
])('%j is unfinished', ([record, item]) => {
  const { lists } = listing({ id: '1', courseId: 900, ...record });
  expect(lists).toEqual({ unEndFiles: [expect.objectContaining(item)], endedFiles: {}, isRead: true });
});

test('finished lessons stand by course and lesson; one that is pending too is listed once', () => {
  // Lesson 1 is also finished, 8 stands here twice, null is no lesson, and 9 belongs to pupil 6.
  const pending = [{ id: '1' }, { id: '8', total: 0 }, { id: '8' }, null];
  localStorage.setItem('download_loading_list', JSON.stringify({ 7: pending, 6: [{ id: '9' }] }));
  const { lists } = listing(
    { ...whole, id: '1', lessonId: '100' },
    { ...whole, id: '2', lessonId: '99', integrateRoomCheck: 1, playProgress: 40 },
    { ...whole, id: '3', current: 1 },
    { ...whole, id: '4', current: 2 },
    { id: '5', courseId: 30, lessonId: 1 },
  );
  expect(lists.unEndFiles.map(({ id }) => id)).toEqual(['4', '3', '8']);
  // Object.values gives integer keys in ascending order, so course 30 comes before 900. Lesson 99
  // must come before 100, which a comparison as strings would reverse.
  expect(Object.values(lists.endedFiles).map(({ lessons }) => lessons)).toMatchObject([
    [{ id: '5', playProgress: 0 }],
    [
      { lessonId: 99, playProgress: 40, cacheStatus: 3 },
      { lessonId: 100, playProgress: 0, cacheStatus: 3 },
    ],
  ]);
});

test.for([
  [{ files: [{ liveRoomId: 7 }, { liveRoomId: 8 }, { liveRoomId: 9 }] }, 25],
  // One of the rooms has never been opened.
  [{ files: [{ liveRoomId: 7 }, { liveRoomId: 10 }], videoTimeLength: 300 }, 10],
  // One of the rooms is not on disk.
  [{ files: [{ liveRoomId: 7, path: 'a' }, { liveRoomId: 10 }], videoTimeLength: 300 }, 50],
  [{ liveRoomId: 7, files: [] }, 50],
  [{ lessonId: 13, liveRoomId: 7 }, 10],
  [{ liveRoomId: 5 }, 0],
  [{ liveRoomId: 6 }, 0],
] as const)('the watched share of %j is %d', ([lesson, share]) => {
  const of = (played: number, totalTime = 60) => ({ played, totalTime });
  // A key joins the ids of lesson and room: 127 is lesson 12 in room 7. The first row gives 25
  // because 30 of 60 and 0 of 60 make 30 of 120, and room 9 has no record. For lesson 13, the
  // record 13 wins over 137, which would give 100. A total time of 0 and a damaged record both
  // count as 0.
  const watched = { 127: of(30), 128: of(0), 13: of(6), 137: of(60), 125: of(3, 0), 126: 'damaged' };
  expect(watchedShare({ id: '1', lessonId: 12, ...lesson } as never, watched)).toBe(share);
});

test('deleting stops what may be loading, forgets positions and pending items, and shows again what stayed', () => {
  // Both 12 and 127 belong to lesson 12, without and with its room 7. The entry 137 must survive.
  localStorage.setItem('vod_player_record_list', '{"12":{},"127":{},"137":{}}');
  const { manager, lists, calls } = listing(
    { ...whole, id: '1', lessonId: 12, liveRoomId: 7 },
    { ...whole, id: 'stuck', courseId: 30 },
  );
  manager.startDownload({ id: '8', lessonName: '分数' });
  manager.startDownload({ id: '8' });
  expect(stored('download_loading_list')).toMatchObject({ 7: [{ id: '8', title: '分数', cacheStatus: 5 }] });
  manager.deleteFiles(['8'], 'unend');
  manager.deleteFiles(['1', 'stuck'], 'end');
  expect(calls).toEqual([
    ['stop', '8'],
    ['remove', ['8']],
    ['remove', ['1', 'stuck']],
  ]);
  // Course 30 is back because the lists were read again after "stuck" was not deleted.
  expect([lists.unEndFiles, Object.keys(lists.endedFiles)]).toEqual([[], ['30']]);
  expect([stored('vod_player_record_list'), stored('download_loading_list')]).toEqual([{ 137: {} }, { 7: [] }]);
});

test('the address of a lesson names its player and carries its names encoded', () => {
  store.uid = 7;
  const lesson = { id: '1', path: '/a b/c.m3u8', lessonId: 12, title: '分 100%&', courseId: 900 };
  // An unencoded "&" in the title would end lessonName early. The lesson has no version code, so 0
  // is sent.
  const query =
    '?os=stuwin&env=prod&lessonVideo=%2Fa%20b%2Fc.m3u8&lessonId=12&lessonName=%E5%88%86%20100%25%26&courseId=900&versionCode=0';
  const player = `${location.origin}/elearning/course/local_videoplayer`;
  expect(playbackAddress({ ...lesson, isThree: 1 }, false)).toBe(
    `${player}_tss${query}&isThree=1&uid=7&isNewUILogicKey=1`,
  );
  expect(playbackAddress(lesson, true)).toBe(`${player}${query}&uid=7&isNewUILogicKey=1`);
});
