import { statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { wineLacks } from '@test/support/clientSystem';
import { startTrialSchool } from '@test/support/trial/school';
import { messagesV2 } from '@/hybrid/sharedIPC/v2/messages';
import type { RequestV2 } from '@/hybrid/sharedIPC/v2/request';
import { type RequestNameV2, requestsV2 } from '@/hybrid/sharedIPC/v2/requests';
import { sleep } from '@/utils/timer';
import { openRoom } from '../room/openRoom';
import { folder, programs } from './cases/surroundings';
import { factRows } from './requests/facts';
import { fileRows } from './requests/files';
import { flowRows } from './requests/flow';
import { type Around, type Call, fails, ok, type Row } from './requests/rows';
import { viewRows } from './requests/views';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/** This does not compile if a request of the contract has no row. */
const rows: Record<RequestNameV2, Row> = { ...viewRows, ...fileRows, ...factRows, ...flowRows };

/** Replaces the machine's sound service, and notes each time that it is asked. */
const looks = join(folder, 'looks');
writeFileSync(join(programs, 'pactl'), `#!/bin/sh\necho >> ${looks}\necho "Mute: no, Volume: 37%"\n`, { mode: 0o755 });

let around: Around;
beforeAll(async () => {
  const school = await startTrialSchool();
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`);
  around = { ...(await openRoom(school)), school, answers: {} };
  vi.unstubAllEnvs();
});
afterAll(() => around.school.close());

const calls = (): string[] => around.client.output.match(/(?<=JsApi CALL: )\w+/g) ?? [];

test('a stranger’s page cannot use any request or stream, neither as a view nor as a frame', async () => {
  const { client, school, run } = around;
  const forged = [
    ...Object.keys(requestsV2).map((name, id) => ['invoke', id, name, [{}]]),
    ...Object.keys(messagesV2).map((name) => ['send', name, [{}]]),
  ];
  school.answer('/stranger', {
    body: `<body><script>
      const scopes = [window, document.body.appendChild(document.createElement('iframe')).contentWindow, parent];
      const found = new Set();
      for (const scope of scopes) for (const call of ${JSON.stringify(forged)}) {
        try {
          for (const name of ['clientToHost', 'ZI2Dodeve']) if (scope[name]) found.add(name);
          scope.clientToHost?.('j' + JSON.stringify(call));
          scope.ZI2Dodeve?.invokeEmitOn.client[call[0]](call.at(-2), {});
        } catch {}
      }
      new Image().src = '/told' + location.hash.slice(1) + '?found=' + [...found];
    </script>`,
  });
  const url = school.url('elsewhere', '/stranger');
  client.output = '';
  await run(`ZI2Dodeve.bvManager.createBrowserView({ name: 'stranger', url: '${url}#View' })`);
  await run(`void (document.body.appendChild(document.createElement('iframe')).src = '${url}#Frame')`);
  for (const path of ['/toldView', '/toldFrame']) expect((await school.waitFor({ path })).query).toEqual({ found: '' });
  await run('ZI2Dodeve.bvManager.destroyAllBrowserView()');
  await expect.poll(calls).toEqual(['EV2CreateBrowserView', 'EV2DestroyAllBrowserView']);
});

test('streams answer the page that asks, and end when it is closed, crashes or is left', async () => {
  const { client, run, view } = around;
  const listen = `window.heard = []; ZI2Dodeve.system.systemLock((value) => heard.push(value))`;
  const pages = await Promise.all(['stays', 'closes', 'crashes', 'leaves'].map((name) => view({ name })));
  const [stays, , crashes, leaves] = pages;
  for (const page of pages) await client.run(page, `${listen}; ZI2Dodeve.invokeMethod.isMax()`);
  const heard = (page: number) => expect.poll(() => client.run(page, 'heard'));
  for (const event of ['lock-screen', 'unlock-screen', 'suspend', 'resume']) await client.raise('power', event);
  for (const page of pages) await heard(page).toEqual([true, false, true, false]);

  const listens = `heard = []; ZI2Dodeve.system.listenVolume({ status: true, during: 20 }, (value) => (heard[0] = value))`;
  if (!wineLacks('sound')) {
    await client.run(leaves, listens);
    await heard(leaves).toEqual([37]);
  }
  await client.run(
    stays,
    `heard = []; ZI2Dodeve.system.listenNetwork({ status: true, during: 20 }, (value) => (heard[0] = 'iface' in value))`,
  );
  await heard(stays).toEqual([true]);
  await client.run(stays, 'ZI2Dodeve.system.listenNetwork()');

  await run(`ZI2Dodeve.bvManager.destroyBrowserView({ name: 'closes' })`);
  await client.do('crash', { page: crashes });
  await client.run(leaves, 'void setTimeout(() => location.reload())');
  // The client logs a line for each listener that it notifies.
  const listeners = async (): Promise<number | undefined> => {
    client.output = '';
    await client.raise('power', 'unlock-screen');
    await run('ZI2Dodeve.invokeMethod.isMax()');
    await client.waitFor(() => calls().includes('EV2IsMax'));
    return client.output.match(/系统-锁屏恢复/g)?.length;
  };
  await expect.poll(listeners).toBe(1);
  const furtherLooks = async (): Promise<number> => {
    const looked = (): number => statSync(looks, { throwIfNoEntry: false })?.size ?? 0;
    const before = looked();
    await sleep(500);
    return looked() - before;
  };
  await expect.poll(furtherLooks).toBe(0);
  await run('ZI2Dodeve.bvManager.destroyAllBrowserView()');
});

test('a request whose answer is too large for the browser fails, and the class goes on', async () => {
  const filePath = join(folder, 'film');
  // These twenty megabytes take up more than a hundred when they are sent.
  writeFileSync(filePath, Buffer.alloc(20 * 2 ** 20));
  await ask(around.page, 'EV2FileReader', { send: { filePath }, gets: fails(/too large/) });
  await ask(around.page, 'EV2GetBrowserViewInfo', { send: { name: 'none' }, gets: ok({ data: null }) });
});

/** Sends a request through the page's messenger, because some requests have no method. */
async function ask(page: number, name: RequestNameV2, { send, gets }: Call): Promise<unknown> {
  const argument: unknown = typeof send === 'function' ? send(around) : send;
  const code = `ZI2Dodeve.invokeEmitOn.client.invoke('${name}', ${JSON.stringify(argument)})
    .then((answer) => ({ answer }), (failure) => ({ failure }))
    .then((outcome) => JSON.stringify(outcome, (_, value) => {
      if (value instanceof Error) return String(value);
      return value instanceof Map ? [...value] : value instanceof Uint8Array ? 'bytes' : value;
    }))`;
  const outcome = JSON.parse((await around.client.run(page, code)) as string) as { answer?: unknown };
  const standard = { funcName: name, arg: argument, errNo: 0, errMsg: 'success' };
  if ('fails' in gets) expect(outcome).toEqual({ failure: expect.stringMatching(gets.fails) as string });
  else expect(outcome).toEqual({ answer: 'raw' in gets ? gets.raw : { ...standard, ...gets.standard } });
  return outcome.answer;
}

function wrongCall(name: RequestNameV2, { wrong, gets }: Row): Call | undefined {
  if (wrong === 'none') return undefined;
  if (wrong === 'same') return { send: 42, gets };
  const { echo, failed: data }: RequestV2 = requestsV2[name];
  const refusal = ok({ errNo: 1, errMsg: 'wrong arguments', ...(echo === false && { arg: {} }), data });
  return wrong === 'refused' ? { send: 42, gets: refusal } : wrong;
}

test.for(Object.entries(rows) as [RequestNameV2, Row][])('%s', async ([name, row], { skip }) => {
  skip(row.isLeftOut ?? false);
  const { client } = around;
  const idOfView = `ZI2Dodeve.bvManager.getBrowserViewInfo({ name: '${row.fromView}' }).then(({ data }) => data.id)`;
  const page = row.fromView ? ((await around.run(idOfView)) as number) : around.page;
  const wrong = wrongCall(name, row);
  if (wrong) await ask(page, name, wrong);
  client.output = '';
  around.answers[name] = await ask(page, name, row);
  if (row.logs) await expect.poll(() => client.output).toMatch(row.logs);
  await row.shows?.(around);
});
