import { describe, expect, test } from 'vitest';
import { localData } from '@/data/localData';
import type { Host, HostView, HostWindow } from '@/shell';
import { SystemHelper } from './systemHelper';

const page = (pid: number) => ({ page: { pid: async () => pid } });

/** A window whose page and views have these processes. */
const window = (own: number, ...views: number[]) =>
  ({ ...page(own), views: () => views.map(page) as unknown as HostView[] }) as unknown as HostWindow;

function helper({ isOnline = true, answers = [] as boolean[][], windows = [] as HostWindow[], focused = 0 } = {}) {
  const machine = {
    network: { isOnline: () => isOnline },
    windows: { all: () => windows, focused: () => windows[focused] ?? null },
    processes: async () =>
      [11, 12, 21].map((pid) => ({ pid, type: 'page', cpu: 1.239, workingSet: 5, peakWorkingSet: 6 })),
  } as unknown as Host;
  let asked = 0;
  const probe = async (url: string) => ({ url, ok: answers[Math.floor(asked / 4)][asked++ % 4], ms: 10 });
  return new SystemHelper(machine, undefined, probe);
}

describe('whether the school can be reached', () => {
  const [yes, no] = [
    [true, true, true, true],
    [true, true, false, true],
  ];
  test('its sites decide; after four failures the system’s word counts once', async () => {
    const answers = [no, yes, no, no, no, yes, yes];
    const offline = helper({ isOnline: false, answers });
    const results = [];
    for (const _ of answers) results.push(await offline.checkNetWork());
    expect(results).toEqual([false, true, false, false, false, false, true]);
    expect(await helper({ answers: [no] }).checkNetWork()).toBe(true);
  });
});

describe('processes', () => {
  test('those of a window come first, then its views; unknown ones are left out', async () => {
    const windows = [window(11, 12, 99), window(21), window(0, 12)];
    const pids = async (all: boolean, focused = 1) =>
      (await helper({ windows, focused }).getBwAndBvProcessInfo(all)).map(({ pid, customType }) => [pid, customType]);
    expect(await pids(true)).toEqual([
      [11, 'BrowserWindow'],
      [12, 'BrowserView'],
      [21, 'BrowserWindow'],
    ]);
    expect(await pids(false)).toEqual([[21, 'BrowserWindow']]);
    expect(await pids(false, 9)).toEqual([]);
  });

  test('a sample has the names that its receivers read', async () => {
    expect(await helper()._getProcessPid(11)).toEqual({
      pro_bv_pid: 11,
      pro_bv_protyep: 'page',
      pro_bv_cpu: 1.24,
      pro_bv_promemory: 5,
      pro_bv_peakmemory: 6,
    });
    expect(await helper()._getProcessPid(5)).toBeUndefined();
  });

  test('a kind of course-ware is found by type and value', () => {
    expect(helper()._matchBv(1)).toBeUndefined();
    localData.set('GRAY_CONFIG.BWBV_PERFORMANCE', {
      list: [
        { soucetype: '1', interval: 5 },
        { soucetype: 1, interval: 9 },
      ],
    });
    expect(helper()._matchBv(1)).toEqual({ soucetype: 1, interval: 9 });
  });
});
