/*
 * Checks how a signal is held back until its package has come, and what the room page hears
 * meanwhile. The fake lesson fetches nothing: it stores the callback of each started download, and
 * a test plays the download by calling `tell` with the number of the run. `told` turns the reports
 * into `tid:status`, where 1 is progress, 2 arrival, 3 failure, 4 an ended display and 5 an
 * unknown package.
 */
import { expect, test } from 'vitest';
import type { DownloadReport } from '@/enum/courseware';
import type { SignalRecord } from '@/business/signal/types';
import type { ContainerSignalType } from '@/enum/signal';
import type { ZipItem } from './source-manager';
import { TidResourceDownload, TidResourceErrorEnum } from './TidResourceDownload';

const COMPLETE = 9;

/** A lesson with the packages 1 to 9. Only the last one is on the disk. */
function open() {
  const reports: { tid: unknown; status: number }[] = [];
  const runs: ((report: DownloadReport) => void)[] = [];
  const gate = new TidResourceDownload(
    {
      queryTidSource: (tid) => (Number(tid) <= COMPLETE ? ({ tid } as ZipItem) : undefined),
      checkSingleFinished: ({ tid }) => tid === COMPLETE,
      runLectureSingleDownload: (_tid, report) => void runs.push(report),
    },
    { dispatchToRenderer: ({ data }) => void reports.push(data as (typeof reports)[number]) },
  );
  // Type 3 needs no package if the container is the course container. If `data` is given, `tid` is
  // not used.
  const ask = (
    tid: unknown,
    actionType: ContainerSignalType = 1,
    name = 'quiz',
    data: SignalRecord['data'] = { tid },
  ) => gate.handleTid({ signal: { data }, actionType, container: { name, rootPath: '/quiz' } });
  const tell = (run: number, event: string, parameters = {}) => runs[run]({ event, parameters } as DownloadReport);
  // Empties the list, so each call tells just what has been reported since the one before.
  const told = () => reports.splice(0).map(({ tid, status }) => `${String(tid)}:${status}`);
  return { gate, reports, runs, ask, tell, told };
}

test.each<[string, unknown, ContainerSignalType, string, string[]]>([
  ['no tid', 0, 1, 'quiz', []],
  ['a normal signal', 1, 0, 'quiz', []],
  ['a close', 1, 4, 'quiz', []],
  ['the start of the course container', 1, 3, 'courseContainer', []],
  ['a package that is there', `${COMPLETE}`, 1, 'quiz', []],
  ['a package that the lesson has not', 10, 3, 'quiz', ['10:5']],
])('nothing is fetched for %s', async (_, tid, type, name, expected) => {
  const { ask, runs, told } = open();
  expect([await ask(tid, type, name), runs, told()]).toEqual([true, [], expected]);
});

// The part before the first underscore decides, so `1001_1003` counts as 1001 and not as a full
// disk.
test.each([
  ['1003_2', TidResourceErrorEnum.SIZE_ERROR],
  ['1006', TidResourceErrorEnum.SIZE_ERROR],
  ['1001_1003', TidResourceErrorEnum.NET_ERROR],
  [undefined, TidResourceErrorEnum.NET_ERROR],
])('the failure %s is reported with its text, and the page can ask for another try', async (errType, errMsg) => {
  const { gate, ask, tell, told, reports } = open();
  const waiting = ask('1');
  tell(0, 'download');
  tell(0, 'downloadError', { errType, errNo: 3 });
  expect(await waiting).toBe(false);
  expect(reports[1]).toEqual({ tid: '1', pageUrl: '/quiz/index.html', status: 3, errMsg, errType, errNo: 3 });
  await gate.reTryTid(2);
  // Both calls join one new run, so progress is reported once. The first takes the signal out of
  // the missed ones, and the second finds nothing to repeat.
  const again = [gate.reTryTid(1), gate.reTryTid(1)];
  tell(1, 'finish');
  // The signal is repeated once, because it has gone on without its package.
  expect(await Promise.all(again)).toEqual([{ data: { tid: '1' } }, undefined]);
  expect(told()).toEqual(['1:1', '1:3', '1:1', '1:2']);
});

test.each([
  ['still waits for its package', 'finish'],
  ['has missed its package once more', 'downloadError'],
])('a signal that %s is not repeated', async (_, event) => {
  const { gate, ask, tell } = open();
  const waiting = ask(1);
  // The first run is still going, so this joins it. After `finish` the signal was never missed;
  // after `downloadError` the retry has failed too.
  const again = gate.reTryTid(1);
  tell(0, event);
  await waiting;
  expect(await again).toBeUndefined();
});

test('signals for one package share its download, and the page follows the latest package', async () => {
  const { gate, ask, tell, told, runs } = open();
  const first = [ask(1), ask(1, 3, 'quiz', '{"tid":1}')];
  const second = ask(2);
  expect([runs.length, told()]).toEqual([2, ['1:1', '1:4', '2:1']]);
  // The page shows package 2 by now, yet the arrival of package 1 is still reported, once for its
  // two signals.
  tell(0, 'finish');
  expect(await Promise.all(first)).toEqual([true, true]);
  expect(told()).toEqual(['1:2']);

  gate.close();
  tell(1, 'finish');
  expect([await second, told()]).toEqual([true, []]);
});
