// @vitest-environment jsdom
// Tests the manager with a fake client. It keeps records and answers like the real one, but each test reports the
// progress.
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { CachedLesson } from '@kit/playback/lessons';
import type { HostReport } from './hostCache';

/**
 * Reports give sizes in bytes while the page shows them in this unit, so a report of 10 * MB is
 * expected as "10.0".
 */
const MB = 2 ** 20;

/**
 * Shared by the fakes and the tests, and changed in place. It outlives a manager, so a test that
 * makes a second manager finds the same records on disk, as a reloaded page would.
 */
const client = {
  records: new Map<string, CachedLesson>(),
  hear: new Map<string, (report: HostReport) => void>(),
  /** Everything that the client was asked to do, in order. */
  asked: [] as string[],
  running: '',
  isSilent: false,
  store: new Map<string, unknown>(),
  isStoreFull: false,
  freeSpace: 0,
};

Object.assign(window, {
  KCefClient: {
    localData: {
      get: (name: string) => client.store.get(name),
      // Map.set returns the map, so the answer is true after storing. On a full store nothing is
      // written and the answer is false.
      set: async (name: string, value: unknown) => !client.isStoreFull && Boolean(client.store.set(name, value)),
      del: async (name: string) => client.store.delete(name),
    },
  },
});

class FileManager {
  getDir = (_: object, answer: (dir: object) => void): void => answer({ data: { path: '/kept/' } });
  /**
   * The answer is read at the time of the call, so a test can free the disk between two looks.
   */
  checkDiskSpace = (_: object, answer: (space: object) => void): void =>
    answer({ data: { freeSpace: client.freeSpace } });
  /**
   * Lists the records of all pupils, whoever asks. Tests that change the pupil therefore have to
   * swap the records themselves.
   */
  getLectureTotalCache = (_: object, answer: (list: object) => void): void =>
    answer({ code: 200, data: { fileList: [...client.records.values()] } });
  removeLecture({ fileList }: { fileList: string[] }, answer: (answer: object) => void): void {
    client.asked.push(`remove ${fileList.join()}`);
    // The record "stuck" survives, although the answer below reports success and names it as
    // removed. Only the next reading of the list reveals it.
    for (const id of fileList) if (id !== 'stuck') client.records.delete(id);
    answer({ code: 200, data: fileList });
  }
}

class LectureDownloadManager {
  async startDownload(task: CachedLesson, hear: (report: HostReport) => void): Promise<void> {
    client.asked.push(`start ${task.lessonId}`);
    // The fields of extInfo are laid flat into the record, and the task's own fields win over
    // them. A second start of the same id begins again at 0.
    client.records.set(task.id, { ...task.extInfo, ...task, current: 0, total: 0, status: 2 });
    client.hear.set(task.id, hear);
    client.running = task.id;
  }
  /**
   * Logs a stop only if there is a record. The callback comes after 2 seconds, and just for the
   * lesson started last, unless the client is silent. Many waits below are built on this: 3500 ms
   * is 2000 for the stop and 1500 for the next start.
   */
  async stopDownload(id: string, stopped: () => void): Promise<void> {
    if (client.records.has(id)) client.asked.push(`stop ${client.records.get(id)!.lessonId}`);
    if (!client.isSilent && id === client.running) setTimeout(stopped, 2000);
  }
}

/**
 * vitest moves vi.mock calls to the top of the file, so what their factories use directly has to
 * be created by vi.hoisted.
 */
const $api = vi.hoisted(() => ({ lessonVideoUrl: vi.fn(), vodValidExpire: vi.fn(), doneDownload: vi.fn() }));
vi.mock('../shell/api', () => ({ $api }));
vi.mock('../shell/conf', () => ({ conf: { KCefClient: { FileManager, LectureDownloadManager } } }));
/**
 * One object for all tests. Changing its fields changes the pupil at once for all code that reads
 * the getters; an empty uid means signed out.
 */
const getters = vi.hoisted((): { uid: number | ''; isLogin: boolean } => ({ uid: 7, isLogin: true }));
vi.mock('../shell/store', () => ({ homeAppStore: { getters } }));
const $toast = vi.hoisted(() => vi.fn());
vi.mock('../shell/widgets/toast', () => ({ $toast }));

/**
 * Imported here and not at the top because the mock of the configuration needs the two classes
 * above. Its factory runs on this import, when they exist; a static import would run it too early.
 */
const { LessonDownloadManager } = await import('./downloadManager');

/**
 * Stage 1 marks the room that is the class itself. A test further down uses stages 2 and 3 to get
 * a lesson without such a room.
 */
const video = { lessonVideo: 'https://school/a.m3u8', m3u8Byte: 40 * MB, liveRoomId: 5, liveStage: 1 };
const lesson = (lessonId: number) => ({ lessonId, courseId: 900, courseName: '分数', lessonName: `第${lessonId}课` });
/**
 * Also lets promises settle between the timers, so pass(0) finishes pending answers without moving
 * the clock.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

let manager: InstanceType<typeof LessonDownloadManager>;
/**
 * Gives "lesson:status" in the order of the queue. The statuses seen here are 1 loading, 2 paused,
 * 4 failed, 5 waiting and 6 no room. A lesson that the client was just asked to start still shows
 * 5 until its first progress report.
 */
const states = () => manager.unEndFiles.map(({ lessonId, cacheStatus }) => `${lessonId}:${cacheStatus}`);
const idOf = (lessonId: number): string => manager.unEndFiles.find((one) => one.lessonId === lessonId)!.id;

/**
 * Updates the client's record before telling the page, so a list read in response already has the
 * new numbers. The message says 0 of 0 if no sizes are given, while the record then keeps its old
 * ones. The lesson must have been started, or there is no listener.
 */
function report(fields: Partial<HostReport>, id = client.running): void {
  const record = client.records.get(id)!;
  client.records.set(id, { ...record, current: fields.current ?? record.current, total: fields.total ?? record.total });
  client.hear.get(id)!({ id, code: 200, current: 0, total: 0, ...fields });
}
const progress = (current: number) => report({ type: 'progress', current: current * MB, total: 40 * MB, speed: 1536 });
/**
 * Code 200 reports 40 of 40 MB. Other codes report 10 of 40, which leaves a partly loaded record
 * for later readings of the list.
 */
const done = (code = 200) =>
  report({ type: 'done', code, path: '/kept/a.m3u8', current: (code === 200 ? 40 : 10) * MB, total: 40 * MB });

/** Starts lessons from their course's page. The first one runs. */
async function take(...lessonIds: number[]): Promise<void> {
  for (const id of lessonIds) manager.startDownload(lesson(id), 'course');
  // Long enough for the first lesson to get its address and reach the client.
  await pass(1500);
}

beforeEach(() => {
  // Must come before the manager is made, so that its timers run on the simulated clock.
  vi.useFakeTimers();
  vi.clearAllMocks();
  localStorage.clear();
  sessionStorage.clear();
  client.records.clear();
  client.store.clear();
  client.asked.length = 0;
  Object.assign(client, { running: '', isSilent: false, isStoreFull: false, freeSpace: 0 });
  getters.uid = 7;
  // Clearing the mocks forgets their calls but not their answers, so the usual answers are set
  // again for each test.
  $api.lessonVideoUrl.mockResolvedValue([video]);
  $api.vodValidExpire.mockResolvedValue({ list: [{ courseId: 900, expireFlag: 1 }] });
  // Telling the school of a finished lesson fails by default. The first test shows that the lesson
  // still counts as finished and the queue goes on.
  $api.doneDownload.mockRejectedValue(undefined);
  manager = new LessonDownloadManager();
});
afterEach(() => vi.useRealTimers());

test('several lessons at once wait in their order, run one by one, and a repeated click counts once', async () => {
  for (const id of [1, 2, 3, 2]) manager.startDownload(lesson(id), 'course');
  // Checked before any time passes: the list has to change within the click itself.
  expect(states()).toEqual(['1:5', '2:5', '3:5']);
  await pass(1500);
  expect(client.asked).toEqual(['start 1']);
  progress(10);
  // 10 of 40 MB is 25%, and a speed of 1536 is shown divided by 1024, as 1.5M.
  expect(manager.unEndFiles[0]).toMatchObject({ current: '10.0', total: 40, progress: '25%', speed: '1.5M' });
  expect(states()).toEqual(['1:1', '2:5', '3:5']);
  for (const _ of [1, 2, 3]) {
    done();
    await pass(1500);
  }
  expect(client.asked).toEqual(['start 1', 'start 2', 'start 3']);
  expect(manager.endedFiles[900].lessons).toMatchObject([1, 2, 3].map((lessonId) => ({ lessonId, cacheStatus: 3 })));
  expect($api.doneDownload.mock.calls).toEqual([[{ lessonId: 1 }], [{ lessonId: 2 }], [{ lessonId: 3 }]]);
});

test('waiting lessons stay, even if the client’s list does not contain them yet', async () => {
  await take(1, 2, 3);
  progress(10);
  // The client has a record of lesson 1 alone, as it makes one on starting. Lessons 2 and 3 have
  // to come from the page's own storage.
  await manager.getCacheFiles();
  expect(states()).toEqual(['1:1', '2:5', '3:5']);
});

test('after a reload of the page the queue continues, even if the client has finished a lesson meanwhile', async () => {
  await take(1, 2, 3);
  progress(10);
  // A second manager over the same storage and client stands for the reloaded page. It has to
  // start lesson 1 again, since the client reports to the listener given with the latest start.
  manager = new LessonDownloadManager();
  await manager.getCacheFiles();
  await pass(0);
  expect([client.asked, manager.isDownloading]).toEqual([['start 1', 'start 1'], true]);
  progress(20);
  expect(states()).toEqual(['1:1', '2:5', '3:5']);

  // Finishes the lesson in the client's records without a report, as if no page had been
  // listening. The new manager must learn of it from the list, tell the school once and move on to
  // lesson 2.
  client.records.set(client.running, { ...client.records.get(client.running)!, current: 1, total: 1, status: 6 });
  manager = new LessonDownloadManager();
  await manager.getCacheFiles();
  await pass(1500);
  expect([states(), client.asked.at(-1)]).toEqual([['2:5', '3:5'], 'start 2']);
  expect($api.doneDownload.mock.calls).toEqual([[{ lessonId: 1 }]]);
  expect(manager.endedFiles[900].lessons).toHaveLength(1);
});

/** What happens to the page when the client starts anew. */
async function restart(): Promise<void> {
  // Session storage ends with the client, while the queue and the paused lessons in local storage
  // remain, as do the client's records.
  sessionStorage.clear();
  manager = new LessonDownloadManager();
  manager.pupilHasChanged();
  await manager.getCacheFiles();
}

/** Signs out if there is no id. */
async function signIn(uid: number | ''): Promise<void> {
  // The id has to change first, because the manager looks it up when told of the change. Signing
  // out leaves the lessons on view, as the case of the expired login below expects; signing in as
  // another pupil empties the list.
  getters.uid = uid;
  manager.pupilHasChanged();
  if (uid) await manager.getCacheFiles();
}

// In each case lesson 1 is paused, lesson 2 is running and lesson 3 waits. The last column holds
// what the client is asked to do after the event, with the id of the running lesson written as 2.
test.each<[string, (running: string) => unknown, string[]]>([
  [
    'the running lesson was deleted',
    (id) => void manager.deleteFiles([id], 'unend'),
    ['stop 2', 'remove 2', 'start 3'],
  ],
  ['the client has started anew', restart, ['start 2']],
  [
    'the login has expired and the pupil has signed in again',
    async () => {
      // Hits the address query of lesson 3, which follows the end of lesson 2. Unlike a refusal
      // with errNo 5, it leaves the lesson waiting instead of failed, and nothing starts until the
      // pupil is back.
      $api.lessonVideoUrl.mockRejectedValueOnce({ errNo: 3 });
      done();
      await pass(1500);
      await signIn('');
      await pass(60_000);
      expect([states(), client.asked]).toEqual([['1:2', '3:5'], []]);
      await signIn(7);
    },
    ['start 3'],
  ],
])('after %s, the queue goes on, and a paused lesson stays paused', async (_, happens, asked) => {
  await take(1, 2, 3);
  progress(10);
  void manager.stopDownload();
  // A late report, sent before the client has confirmed the stop. It must not turn the paused
  // lesson back into a loading one.
  progress(11);
  await pass(5000);
  expect(states()).toEqual(['1:2', '2:5', '3:5']);
  manager.startDownload(manager.unEndFiles[1]);
  await pass(1500);
  progress(10);
  client.asked.length = 0;
  // Taken before the event, since a later start overwrites it.
  const { running } = client;
  await happens(running);
  await pass(10_000);
  expect(client.asked.map((one) => one.replace(running, '2'))).toEqual(asked);
  expect(states()).toContain('1:2');
  // Being started by the pupil is what ends a pause; none of the events above did.
  manager.startDownload(manager.unEndFiles.find(({ lessonId }) => lessonId === 1)!);
  await pass(5000);
  expect(client.asked.at(-1)).toBe('start 1');
});

test('nobody knows the lessons of a pupil who has just signed in', async () => {
  await take(1);
  await manager.getCacheFiles();
  expect([manager.isRead, states()]).toEqual([true, ['1:5']]);
  getters.uid = 8;
  manager.pupilHasChanged();
  // An empty list with isRead false means "not known yet", which the page must be able to tell
  // from "no lessons".
  expect([manager.isRead, states()]).toEqual([false, []]);
});

test('each pupil has a queue, and the lesson of an earlier pupil does not hold it up', async () => {
  await take(1, 2);
  progress(10);
  const [ofFirst, records] = [client.running, [...client.records]];
  // The fake does not separate pupils, so the first one's records are put aside and brought back
  // below.
  client.records.clear();
  await signIn(8);
  await take(3);
  await pass(2000);
  expect([states(), client.asked]).toEqual([['3:5'], ['start 1', 'start 3']]);
  // The first pupil's lesson ends late, in the second pupil's session. It must neither start nor
  // change anything in the present queue.
  client.hear.get(ofFirst)!({ id: ofFirst, type: 'done', code: 203, current: 0, total: 0 });
  await pass(10_000);
  expect(client.asked).toHaveLength(2);

  for (const [id, record] of records) client.records.set(id, record);
  client.records.delete(client.running);
  await signIn(7);
  await pass(5000);
  expect([states(), client.asked.at(-1)]).toEqual([['1:5', '2:5'], 'start 1']);
});

test('a lesson that is on this machine already is not taken on a second time', async () => {
  client.records.set('old', { id: 'old', ...lesson(1), current: 5, total: 5 });
  await take(1);
  await manager.getCacheFiles();
  // The request was made before the list was read. Reading it finds the same lesson on disk and
  // drops the stored request, which leaves an empty queue for pupil 7.
  expect([states(), client.asked, localStorage.getItem('download_loading_list')]).toEqual([[], [], '{"7":[]}']);
  const expired = { expireFlag: 1, lessons: [{ id: 'old', expireFlag: 1 }] };
  expect(manager.endedFiles[900]).toMatchObject(expired);
  await take(2);
  // The list is built anew when another lesson is taken on, and the mark of the expired course has
  // to survive that.
  expect(manager.endedFiles[900]).toMatchObject(expired);
});

test('a start from the list of downloads pauses the running lesson, which then comes next', async () => {
  await take(1, 2, 3);
  progress(10);
  manager.startDownload(manager.unEndFiles[2]);
  await pass(3500);
  // Lesson 1 goes back to waiting (5), not paused (2), because the pupil did not pause it. It
  // keeps its place, and so comes before lesson 2 afterwards.
  expect([states(), client.asked]).toEqual([
    ['1:5', '2:5', '3:5'],
    ['start 1', 'stop 1', 'start 3'],
  ]);
  done();
  await pass(1500);
  expect(client.asked.at(-1)).toBe('start 1');
});

test('of two lessons that the pupil starts while another is being paused, the latter runs', async () => {
  await take(1, 2, 3);
  progress(10);
  manager.startDownload(manager.unEndFiles[1]);
  // Halfway through the 2 seconds of the first stop. Lesson 2 is still handed over, then stopped
  // in its turn for lesson 3.
  await pass(1000);
  manager.startDownload(manager.unEndFiles[2]);
  await pass(10_000);
  expect(client.asked).toEqual(['start 1', 'stop 1', 'start 2', 'stop 2', 'start 3']);
});

test('without an answer a stop counts after five seconds, and a pause starts nothing', async () => {
  await take(1, 2);
  client.isSilent = true;
  const stopped = manager.stopDownload();
  // One millisecond short of the limit, so this and the next step pin it to exactly 5 seconds.
  await pass(4999);
  expect(manager.isDownloading).toBe(true);
  await pass(1);
  expect([await stopped, manager.isDownloading, states()]).toEqual([true, false, ['1:2', '2:5']]);
  await pass(60_000);
  expect([client.asked, manager.standstill]).toEqual([['start 1', 'stop 1'], 'paused']);
  // Removing the paused lesson also ends the standstill, and lesson 2 gets its turn.
  await manager.deleteFiles([idOf(1)], 'unend');
  await pass(1500);
  expect([client.asked.at(-1), manager.standstill]).toEqual(['start 2', undefined]);
});

// Code 203 concerns one lesson, so the queue moves on to the next. Code 204 means that no lesson
// would fit, so the whole queue stands still.
test.each([
  ['after a failure', 203, 4, undefined],
  ['on a full disk', 204, 6, 'diskFull'],
])('%s a lesson keeps its state in a list read anew', async (...[, code, state, standstill]) => {
  await take(1, 2);
  progress(10);
  done(code);
  // Reading the list yields only paused or waiting for an unfinished lesson, so the failure has to
  // be carried over from the list shown before.
  await manager.getCacheFiles();
  await pass(60_000);
  expect([states(), manager.standstill]).toEqual([[`1:${state}`, '2:5'], standstill]);
  expect(client.asked).toEqual(standstill ? ['start 1'] : ['start 1', 'start 2']);
  // This makes room on the disk.
  await manager.deleteFiles(['other'], 'end');
  await pass(1500);
  expect(client.asked).toContain('start 2');
});

test('a full disk is looked at again, and all lessons go on when there is room', async () => {
  await take(1, 2);
  progress(10);
  done(204);
  // 499 is just too little and 500 just enough, which pins the limit.
  client.freeSpace = 499;
  await pass(120_000);
  expect([states(), client.asked, manager.standstill]).toEqual([['1:6', '2:5'], ['start 1'], 'diskFull']);
  client.freeSpace = 500;
  await pass(62_000);
  expect([states(), client.asked, manager.standstill]).toEqual([['1:5', '2:5'], ['start 1', 'start 1'], undefined]);
});

test('there is room again, even if the lesson that had filled the disk has failed for another reason since', async () => {
  await take(1, 2);
  progress(10);
  done(204);
  // Lesson 1 changes from 6 to 4, so no lesson shows a full disk any more. The standstill must
  // hold regardless and the disk must still be looked at, or lesson 2 would wait forever.
  $api.lessonVideoUrl.mockRejectedValueOnce({ errNo: 5 });
  manager.startDownload(manager.unEndFiles[0]);
  await pass(1500);
  expect([states(), manager.standstill]).toEqual([['1:4', '2:5'], 'diskFull']);
  client.freeSpace = 500;
  await pass(62_000);
  expect([client.asked, manager.standstill]).toEqual([['start 1', 'start 2'], undefined]);
});

test('while the school cannot be reached, the lessons stand still, say so, and go on by themselves', async () => {
  await take(1, 2, 3);
  progress(10);
  $api.lessonVideoUrl.mockRejectedValue(undefined);
  // Code 203 would normally fail the lesson. With the school out of reach it stays waiting, and is
  // the first to start again.
  done(203);
  await pass(70_000);
  expect([states(), manager.standstill, client.asked]).toEqual([['1:5', '2:5', '3:5'], 'school', ['start 1']]);
  $api.lessonVideoUrl.mockResolvedValue([video]);
  manager.schoolMayAnswer();
  await pass(1500);
  expect([client.asked, manager.standstill]).toEqual([['start 1', 'start 1'], undefined]);

  // A refusal concerns only its lesson, but a service that is down concerns all.
  $api.lessonVideoUrl.mockRejectedValueOnce({ errNo: 5 }).mockRejectedValueOnce({ status: 503 });
  // Lesson 1 ends, lesson 2 gets the refusal and fails, and lesson 3 meets the 503 and keeps
  // waiting. Later queries get the usual video again, so lesson 3 starts without any help.
  done();
  await pass(5000);
  expect([states(), manager.standstill]).toEqual([['2:4', '3:5'], 'school']);
  await pass(32_000);
  expect(client.asked.at(-1)).toBe('start 3');
});

test.each<[string, () => Promise<void>]>([
  [
    'during a class',
    async () => {
      done(203);
      await pass(0);
      manager.classHasBegun();
      $api.lessonVideoUrl.mockResolvedValue([video]);
      await pass(60_000);
      manager.classIsOver();
    },
  ],
  [
    'while another lesson is loaded',
    async () => {
      await take(4);
      $api.lessonVideoUrl.mockResolvedValue([video]);
      await pass(60_000);
      done();
    },
  ],
])('a school that answers again %s holds nothing up afterwards', async (_, outage) => {
  await take(1, 2);
  progress(10);
  $api.lessonVideoUrl.mockRejectedValue(undefined);
  await outage();
  await pass(2000);
  // The two requests are the first start and one more after the outage, so nothing was started in
  // between.
  expect([client.asked.length, manager.standstill]).toEqual([2, undefined]);
});

test('during a live class the queue waits, but a lesson that the pupil starts meanwhile is loaded', async () => {
  await take(1, 2, 3);
  progress(10);
  manager.classHasBegun();
  // Neither a late report nor a newly read list may set the queue going during the class.
  progress(11);
  await manager.getCacheFiles();
  await pass(60_000);
  expect([states(), client.asked, manager.standstill]).toEqual([['1:5', '2:5', '3:5'], ['start 1', 'stop 1'], 'class']);
  manager.startDownload(manager.unEndFiles[1]);
  await pass(1500);
  done();
  await pass(60_000);
  expect(client.asked.slice(2)).toEqual(['start 2']);
  manager.classIsOver();
  await pass(1500);
  expect([client.asked.at(-1), manager.standstill]).toEqual(['start 1', undefined]);

  // The room closes at once.
  manager.classHasBegun();
  // The class is over before the client has confirmed the stop. The lesson still has to be started
  // again once it has stopped.
  manager.classIsOver();
  await pass(5000);
  expect(client.asked.slice(-2)).toEqual(['stop 1', 'start 1']);
});

function fillPage(): void {
  // Both storages share this prototype, hence the check for localStorage. While the spy is in
  // place, writes to sessionStorage are dropped without an error.
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(function (this: Storage) {
    if (this === localStorage) throw new DOMException('full', 'QuotaExceededError');
  });
  vi.spyOn(console, 'warn').mockReturnValue();
}

test('a lesson that is paused while the page’s storage is full stays paused', async () => {
  await take(1, 2);
  progress(10);
  fillPage();
  void manager.stopDownload();
  await pass(5000);
  await manager.getCacheFiles();
  expect(states()).toEqual(['1:2', '2:5']);
  vi.restoreAllMocks();
  manager.startDownload(manager.unEndFiles[1]);
  // The pause could not be stored when it was made and lived on in memory. The first write with
  // room again has to include it.
  expect(JSON.parse(localStorage.getItem('download_paused_list')!)).toEqual({ 7: [idOf(1)] });
});

describe('what the player of a lesson needs', () => {
  /** Twenty times as much as the page's storage can hold for each of a hundred lessons. */
  const mixRoomPlayBackData = { courseware: 'x'.repeat(1_000_000) };
  const large = (lessonId: number) => ({ ...lesson(lessonId), mixRoomPlayBackData });
  const inPage = (): number => localStorage.getItem('download_loading_list')!.length;

  test('has room in the client’s store for any number of lessons, and goes with its lesson', async () => {
    for (let id = 1; id <= 100; id++) manager.startDownload(large(id), 'course');
    await pass(1500);
    // The client already has a record of the first one.
    expect([client.store.size, inPage() < 100_000, states().length]).toEqual([99, true, 100]);
    await restart();
    await pass(1500);
    // After the restart the page's queue no longer holds this data, so it must have come from the
    // client's store.
    expect(client.records.get(client.running)!.extInfo).toMatchObject({ mixRoomPlayBackData });
    const ids = manager.unEndFiles.map(({ id }) => id);
    void manager.deleteFiles(ids, 'unend');
    await pass(5000);
    expect([client.store.size, states()]).toEqual([0, []]);
  });

  test('is taken over from the page’s storage, where earlier clients have kept it', async () => {
    const old = { ...large(1), id: '1', url: 'https://school/a.m3u8', extInfo: { mixRoomPlayBackData } };
    localStorage.setItem('download_loading_list', JSON.stringify({ 7: [old] }));
    await restart();
    await pass(1500);
    expect(client.records.get('1')!.extInfo).toMatchObject({ mixRoomPlayBackData });
    expect(inPage()).toBeLessThan(1000);
  });

  test.each([
    ['client’s store', () => (client.isStoreFull = true)],
    ['page’s storage', fillPage],
  ])('finds no room for its lesson if the %s is full, until there is some', async (_, fill) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    fill();
    manager.startDownload(large(1), 'course');
    await pass(50_000);
    // A lesson that could not be stored exists only in memory, and reading the list must add it
    // again.
    await manager.getCacheFiles();
    expect([states(), client.asked]).toEqual([['1:6'], []]);
    vi.restoreAllMocks();
    client.isStoreFull = false;
    manager.startDownload(manager.unEndFiles[0]);
    await pass(1500);
    expect([states(), client.asked]).toEqual([['1:5'], ['start 1']]);
  });
});

test('deleting stops the running lesson and any that is about to start, and reports its end', async () => {
  await take(1, 2);
  progress(10);
  const gone = vi.fn();
  const [first, second] = [idOf(1), idOf(2)];
  manager.startDownload(manager.unEndFiles[1]);
  void manager.deleteFiles([first, second], 'unend', gone);
  // Just before the client confirms the stop. The lesson that was about to start is gone already,
  // while the running one is listed until it has stopped.
  await pass(1999);
  expect(states()).toEqual(['1:1']);
  await pass(60_000);
  expect([states(), client.asked]).toEqual([[], ['start 1', 'stop 1', `remove ${first},${second}`]]);
  expect(gone).toHaveBeenCalledOnce();
});

test('a kept lesson that cannot be deleted shows again', async () => {
  for (const id of ['stuck', 'gone']) client.records.set(id, { id, ...lesson(1), current: 5, total: 5 });
  await manager.getCacheFiles();
  await manager.deleteFiles(['stuck', 'gone'], 'end');
  // The lessons vanish from view at once. The list read afterwards brings back the one that the
  // client still has.
  expect(manager.endedFiles).toEqual({});
  await pass(0);
  expect(manager.endedFiles[900].lessons).toMatchObject([{ id: 'stuck' }]);
});

test('a lesson without videos, or whose videos are refused, has failed and can be tried again', async () => {
  const unnamed = [1, 2].map((liveStage) => ({ ...video, liveStage, lessonVideo: '' }));
  // Three ways to have nothing to load: no rooms, a refusal, and rooms without an address. All
  // three must end as failed.
  $api.lessonVideoUrl.mockResolvedValueOnce([]).mockRejectedValueOnce({ errNo: 5 }).mockResolvedValueOnce(unnamed);
  await take(1, 2, 3);
  expect([states(), client.asked]).toEqual([['1:4', '2:4', '3:4'], []]);
  // Taking lesson 2 again from its course retries the failed entry in its place and adds no second
  // one.
  await take(2);
  expect([states(), client.asked]).toEqual([['1:4', '2:5', '3:4'], ['start 2']]);
});

test('if no room of a lesson is the class itself, the client loads all its rooms and names their playlists', async () => {
  const rooms = [2, 3].map((liveStage) => ({ ...video, liveStage, liveRoomId: liveStage }));
  $api.lessonVideoUrl.mockResolvedValueOnce(rooms);
  await take(1);
  const task = client.records.get(client.running)!;
  expect(task).toMatchObject({ url: '', extInfo: { files: rooms } });
  // The files are found on the record because the fake lays extInfo flat. The client adds a path
  // to each, and the finished lesson must keep them all besides its own path.
  const files = task.files!.map((file) => ({ ...file, path: `/kept/${file.liveRoomId}.m3u8` }));
  report({ type: 'done', path: files[0].path, extInfo: { files } });
  expect(manager.endedFiles[900].lessons).toMatchObject([{ lessonId: 1, path: '/kept/2.m3u8', files }]);
});

test('a lesson that cannot be handed over has failed', async () => {
  // Known only from the client's list, partly loaded and never requested in this page.
  client.records.set('3', { id: '3', url: 'https://school/a.m3u8', ...lesson(3), current: 1, total: 5 });
  await manager.getCacheFiles();
  $api.lessonVideoUrl.mockResolvedValueOnce([]);
  manager.startDownload(manager.unEndFiles[0]);
  await pass(1500);
  expect([states(), $toast.mock.calls]).toEqual([['3:4'], [[{ msg: '下载异常，请稍后重试' }]]]);
});

test('in a new folder all unfinished lessons begin anew, the first at once', async () => {
  await take(1, 2);
  progress(10);
  const old = manager.unEndFiles.map(({ id }) => id);
  const renewed = manager.renewUnfinished();
  await pass(2000);
  expect(await renewed).toBe(true);
  expect(manager.unEndFiles).toMatchObject([1, 2].map((lessonId) => ({ lessonId, progress: '0%', cacheStatus: 5 })));
  // New ids keep the fresh downloads apart from the removed ones, whose ids are the ones in the
  // remove request below.
  expect(manager.unEndFiles.some(({ id }) => old.includes(id))).toBe(false);
  await pass(1500);
  expect(client.asked).toEqual(['start 1', 'stop 1', `remove ${old.join()}`, 'start 1']);
});
