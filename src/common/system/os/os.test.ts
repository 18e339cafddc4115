/*
 * Holds the machine queries to known answer times, whether the source behind them succeeds,
 * throws, rejects or stays silent. Those cases and the CPU measurement run on fake timers, so time
 * moves only when a test advances it. The hardware query runs on real timers, and the order of
 * networks is checked on plain records.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { type Facility, facility, inUseFirst, type NetworkRecord, SIWrapper } from './facility';
import { OSUtils } from './usage';

describe('questions about the machine end in an answer', () => {
  beforeEach(() => void vi.useFakeTimers());
  afterEach(() => void vi.useRealTimers());

  const fails = () => Promise.reject(new Error('no'));
  const throws = () => {
    throw new Error('no');
  };
  const silent = () => new Promise<never>(() => {});
  const after = (ms: number) => () => new Promise<never>((done) => setTimeout(() => done({ ms } as never), ms));
  const NO_GPU = '获取GPU信息失败';

  // The number in each row is the fake millisecond at which the answer must come. For systemInfo,
  // 14_999 still yields the value, while 16_000 is cut off at 15_000. Throwing is answered at
  // once, but rejecting differs: systemInfo waits out its limit, inetChecksite does not.
  test.each<[keyof SIWrapper, keyof Facility, () => Promise<never>, answeredAfter: number, answer: unknown]>([
    ['systemInfo', 'system', after(14_999), 14_999, { ms: 14_999 }],
    ['systemInfo', 'system', after(16_000), 15_000, 'timeout'],
    ['systemInfo', 'system', throws, 0, 'timeout'],
    ['systemInfo', 'system', fails, 15_000, 'timeout'],
    ['cpu', 'cpuCurrentSpeed', silent, 10_000, 'timeout'],
    ['graphics', 'graphics', silent, 10_000, NO_GPU],
    ['graphics', 'graphics', throws, 0, NO_GPU],
    ['inetChecksite', 'inetChecksite', fails, 0, 'timeout'],
    ['inetChecksite', 'inetChecksite', silent, 10_000, 'timeout'],
  ])('%s', async (operation, source, behaviour, time, expected) => {
    const wrapper = new SIWrapper({ [source]: behaviour } as unknown as Facility);
    const answered = vi.fn();
    void (wrapper[operation] as (url: string) => Promise<unknown>).call(wrapper, 'http://a.test/').then(answered);
    if (time > 0) {
      await vi.advanceTimersByTimeAsync(time - 1);
      expect(answered).not.toHaveBeenCalled();
    }
    await vi.advanceTimersByTimeAsync(1);
    expect(answered).toHaveBeenCalledWith(expected);
  });

  test('usage comes from two looks at all cores, one second apart unless told otherwise', async () => {
    // Summed over both cores, the total goes from 200 to 2200 and idle from 100 to 2082, so 1 -
    // 1982 / 2000 = 0.009 was busy, which rounds up to 1 percent.
    const core = (idle: number, user: number) => ({ times: { user, nice: 0, sys: 0, idle, irq: 0 } });
    const looks = [
      [core(0, 0), core(100, 100)],
      [core(991, 4), core(1091, 114)],
    ];
    const usage = new OSUtils(() => looks.shift() as never).getCPUUsage({ percentage: true });
    await vi.advanceTimersByTimeAsync(999);
    expect(looks).toHaveLength(1);
    await vi.advanceTimersByTimeAsync(1);
    // 0.9 %
    expect(await usage).toBe(1);
  });
});

test('the hardware is asked in a thread of its own', async () => {
  expect(await facility.system()).toMatchObject({ model: expect.any(String) as string });
});

test('the network in use comes first, the loopback last', () => {
  const network = (iface: string, more: Partial<NetworkRecord> = {}) => ({ iface, ...more }) as NetworkRecord;
  const lo = network('lo', { internal: true });
  const all = [lo, network('docker0'), network('wlan0', { default: true }), network('tun0')];
  // docker0 stays ahead of tun0 because records that are neither default nor internal keep their
  // given order.
  expect(inUseFirst(all).map(({ iface }) => iface)).toEqual(['wlan0', 'docker0', 'tun0', 'lo']);
  expect(inUseFirst([lo])).toEqual([lo]);
});
