/*
 * Lists the expected behaviour of requests that mostly report something or write to a log: stored
 * values, versions, network facts, HTTP answers and log lines. Each row pairs an argument with the
 * reply it must bring, says what a bare number in its place leads to, and may add proof from the
 * log or the client's own state. The rows run in the order written and share one room, so a value
 * set by one is there for a later one: PCGetMemoryData reads the "red" that PCSetMemoryData
 * stored.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect } from 'vitest';
import { wineLacks } from '@test/support/clientSystem';
import { among, aNumber, type Around, aText, raw, having, matching, nothing, ok, quiet, type Rows } from './rows';

/**
 * Both ends count, so an idle machine at 0 passes, while NaN fails because both comparisons are
 * false.
 */
const percent: unknown = expect.toSatisfy((value: number) => value >= 0 && value <= 100);
/**
 * The "a=1" is the argument { a: 1 } as it arrives in the body of the request. The school echoes
 * it, so matching this object proves that the parameters got there.
 */
const score = { errNo: 0, data: 'a=1' };
/**
 * Gives a function, so the school learns its answer only when the row's argument is made. The
 * fields of the request come last and would win over the url and params here.
 */
const asksForScore =
  (request: object) =>
  ({ school }: Around) => {
    school.answer('/api/score', ({ body }) => ({ body: { errNo: 0, data: body.toString() } }));
    return { url: '/api/score', params: { a: 1 }, ...request };
  };

export const factRows = {
  EV2FeStorageLocalData: {
    send: { type: 'write', name: 'notes', data: 1 },
    gets: ok(),
    wrong: { send: { type: 'burn', name: 'notes' }, gets: ok({ errNo: 1, errMsg: 'type is error' }) },
    // The standard reply does not show that anything was kept, so this reads the store: the name
    // "notes" is found under "FE_notes".
    shows: async ({ client }) => expect(await client.do('store', { get: 'FE_notes.data' })).toBe(1),
  },
  PCSetMemoryData: { send: { key: 'colour', value: 'red' }, gets: quiet({ data: 0 }), wrong: 'refused' },
  PCGetMemoryData: { send: { key: 'colour' }, gets: quiet({ data: 'red' }), wrong: 'refused' },
  GetAppInfo: { gets: ok({ data: having({ appName: 'korvani', na__krv_source__: 'winkorvani' }) }), wrong: 'same' },
  EV2GetAppInfo: { gets: raw({ funcName: 'EV2GetAppInfo', data: having({ name: 'krvInfo' }) }), wrong: 'same' },
  EV2GetOSVersion: {
    gets: ok({
      data: { name: 'RetOSVersion', versionCode: expect.anything() as unknown, versionName: matching(/\d/) },
    }),
    wrong: 'same',
  },
  EV2GetBaseOrigin: { gets: quiet({ data: matching(/^https:.*korvani\.test/) }), wrong: 'same' },
  EV2ApmSwitchMatch: { gets: ok({ apmSwitchMatchData: having({ name: 'plqApmSwitchEle' }) }), wrong: 'same' },
  EV2TestAiSdk: { gets: ok({ data: 0 }), wrong: 'same' },
  EV2GetVolume: { isLeftOut: wineLacks('sound'), gets: ok({ data: 37 }), wrong: 'same' },
  EV2GetNetwork: { gets: ok({ data: having({ iface: aText, mac: aText }) }), wrong: 'same' },
  EV2GetCpuUsage: { gets: raw({ funcName: 'EV2GetCpuUsage', data: percent }), wrong: 'same' },

  EV2IsNetWorkAlive: { gets: ok({ data: { isAlive: true } }), wrong: 'same' },
  EV2PingCheck: {
    isLeftOut: wineLacks('a ping that stays on this machine'),
    gets: ok({ krvPing: { host: 'www.korvani.test', time: 0, lost: 0, success: true } }),
    wrong: 'same',
  },
  EV2HttpRequest: {
    send: asksForScore({}),
    gets: ok({ data: { errorTips: '', errNo: 0, data: score } }),
    wrong: {
      send: { url: '@elsewhere.test/' },
      gets: ok({ errNo: 1, errMsg: matching(/not an address/), data: { errorTips: '' } }),
    },
  },
  EV2CoreHttpRequest: {
    send: asksForScore({ type: 'post' }),
    gets: raw({ errorTips: '', errCode: 0, data: score }),
    wrong: { send: 42, gets: raw({ errorTips: matching(/type/), errCode: -1, data: '' }) },
  },

  EV2logcat: {
    send: { step: 1, token: 'secret77' },
    gets: ok(),
    wrong: 'same',
    async shows({ client }) {
      // Gives paths relative to dataDir, hence the join below. The list is taken once, so fe.log
      // must exist by now.
      const names = await readdir(client.dataDir, { recursive: true });
      // Reads the file afresh at each poll, so lines written after the answer are seen.
      const log = () =>
        readFile(
          join(
            client.dataDir,
            names.find((name) => name.endsWith('fe.log'))!,
          ),
          'utf8',
        );
      // Waiting for the line has to come first: the check for the token below would pass on a log
      // that has not been written yet.
      await expect.poll(log).toMatch(/fe\/logcat.*【logcat action】 .*step/);
      expect(await log()).not.toContain('secret77');
    },
  },
  EV2UpLoadPerformanceLog: { send: { fps: 60 }, gets: nothing, wrong: 'same', logs: /\[IPC-性能上报\].*fps/ },
  EV2UpLoadHealthLog: { send: { data: { cpu: 5 } }, gets: nothing, wrong: 'refused', logs: /\[健康度\],uid为0/ },
  EV2MarkPoint: { send: { type: 'unheard of' }, gets: quiet(), wrong: 'refused' },
  EV2ExecuteMethod: {
    send: { method: 'getDiskSize' },
    gets: quiet({ data: aNumber }),
    wrong: { send: { method: 'foo' }, gets: quiet({ data: null }) },
  },
  EV2NodePlayerError: {
    send: { catch: 1, extcode: 'no decoder' },
    gets: ok(),
    wrong: 'refused',
    logs: /<播放器-初始化失败>,信息如下: no decoder/,
  },
  EV2NodePlayerUbs: { send: { target: '2' }, gets: ok(), wrong: 'refused', logs: /<播放器-初始化成功>/ },
  EV2GetSimpleLog: {
    gets: ok({ data: among(matching(/BVM.*创建BV/)) }),
    wrong: 'same',
    // The expected reply asks for one matching line at least; this adds that no line belongs to
    // anything else.
    shows({ answers }) {
      const { data } = answers.EV2GetSimpleLog as { data: string[] };
      // Comparing the leftover lines with an empty list makes a failure print them.
      expect(data.filter((line) => !/BWM|BVM/.test(line))).toEqual([]);
    },
  },
  EV2MarkPerfLog: {
    send: { extMsg: 'seek' },
    gets: nothing,
    wrong: 'refused',
    logs: /markPerfLog:seek,.*RAM总量：[1-9]\d+\.\d\dMB/,
  },
} satisfies Rows;
