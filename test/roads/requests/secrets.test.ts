import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fromBufferPromise } from 'yauzl';
import type { SchoolRequest } from '@school/answers';
import type { School } from '@school/server';
import { formParts } from '@school/services/form';
import { type Client, install, type Program, startClient } from '@test/support/client';
import { secrets, secretsBelow, secretsIn, secretsInRequest } from '@test/support/secrets';
import { expectPageFault, testFolder } from '@test/support/tracks';
import { ask, homeWindow, localFolder, patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

const UPLOAD = '/uploader/v1/upload';
const { cookie, token, password } = secrets;

let school: School;
let program: Program;
let dataDir: string;
beforeAll(async () => {
  school = await startTrialSchool();
  [program, dataDir] = await Promise.all([install(school), testFolder()]);
  school.answer('/away', { status: 302, headers: { location: school.url('elsewhere', '/from-the-school') } });
  school.answer('/echo', ({ headers, body }) => ({
    headers: { 'access-control-allow-origin': headers.origin ?? '*', 'access-control-allow-credentials': 'true' },
    body: { errNo: 0, token, cookie: headers.cookie, sent: body.toString() },
  }));
  school.answer({ path: '/room' }, { body: '<!doctype html><title>Room</title><p>Lesson' });
});
afterAll(() => school.close());

const logFolder = (): string => join(localFolder({ dataDir }), 'log');

async function filesIn(upload: SchoolRequest): Promise<string[]> {
  const names: string[] = [];
  const [{ content }] = formParts(upload);
  for await (const { fileName } of (await fromBufferPromise(content)).eachEntry()) names.push(fileName);
  return names;
}

/** Makes requests in all ways that a page has, through the browser and through the client. */
async function useEveryRoad(client: Client, page: number): Promise<void> {
  const run = (code: string): Promise<unknown> => client.run(page, code);
  await run(`document.cookie = 'RAVOZO=${cookie}; domain=korvani.test; secure';
    history.replaceState(null, '', '?token=${token}');
    console.log('token=${token}', JSON.stringify({ password: '${password}' }), document.cookie);
    console.log('${cookie}', ['${cookie}'], btoa(document.cookie), new Error('No lesson for ${cookie}'))`);
  const body = JSON.stringify({ password, token });
  const [ours, away, foreign] = [
    school.url('api', `/echo?token=${token}`),
    school.url('www', `/away?token=${token}`),
    school.url('elsewhere', '/echo'),
  ];
  await run(`(async () => {
    const options = { credentials: 'include' };
    const secret = { method: 'POST', headers: { authorization: 'Bearer ${token}' }, body: '${body}' };
    await fetch('${ours}', { ...options, ...secret }).catch(() => {});
    for (const url of ['${ours}', '${away}', '${foreign}']) {
      await fetch(url, options).catch(() => {});
      for (const [name, place] of [['img', 'src'], ['script', 'src'], ['iframe', 'src']]) {
        await new Promise((done) => {
          const element = Object.assign(document.createElement(name), { onload: done, onerror: done, [place]: url });
          document.body.append(element);
        });
      }
      navigator.sendBeacon(url);
    }
    await fetch('${school.url('static', `/courseware_local_app/none.js?token=${token}`)}').catch(() => {});
  })()`);
  for (const request of [{ url: ours, params: { password, token } }, { url: away }, { url: foreign }]) {
    await ask(client, page, 'RetHttpRequest', 'HttpRequest', JSON.stringify(request)).catch(() => {});
  }
}

/** The pupil enters a class, whose pages write to the log and make requests, and leaves it. */
async function attendClass(client: Client, home: number): Promise<void> {
  const enter = JSON.stringify({ enter: school.url('course', `/room?token=${token}`) });
  await client.run(home, `KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(enter)})`);
  const { pageId } = await client.waitFor(
    async () => (await client.windows()).find(({ title, url }) => title === 'Room' && url.includes('/room')),
    patience,
  );
  await client.run(
    pageId,
    `(async ({ CommonData, invokeMethod }) => {
      CommonData.setToken('${token}');
      CommonData.setInitData({ lcsConfig: [{ longConnSign: '${token}', password: '${password}' }] });
      await httpRequst({ url: '/echo', params: { password: '${password}', token: '${token}' } });
      void invokeMethod.exitClassRoom({});
    })(ZI2Dodeve)`,
  );
}

test('what only the school may know reaches nobody else, no log and no upload', async () => {
  // The page also loads the school's answer as a script, which is none.
  expectPageFault(/SyntaxError.*\/echo/);
  const client = await startClient({ school, program, dataDir });
  const home = await homeWindow(client);
  await ask(client, home.pageId, 'SystemInfo', 'Login', '13800002222', '2222', cookie);
  await useEveryRoad(client, home.pageId);
  await attendClass(client, home.pageId);
  const upload = await school.waitFor(UPLOAD, patience);
  const files = (await filesIn(upload)).map((name) => name.replace(/^\d[\d-]+/, ''));
  expect(files).toEqual(expect.arrayContaining(['config.json', 'simple.log', 'http.log', 'fe.log']));
  expect(secretsInRequest(upload)).toEqual([]);
  expect(secretsBelow(logFolder())).toEqual({});
  expect(secretsIn(client.output)).toEqual([]);

  const isFriend = ({ host }: SchoolRequest): boolean => /(^|\.)(korvani|velkina)\.test$/.test(host);
  const strangers = school.requests.filter((request) => !isFriend(request));
  const ledAway = strangers.filter(({ path }) => path === '/from-the-school').map(({ headers }) => headers.referer);
  expect(ledAway.length).toBeGreaterThan(3);
  // Strangers are told from which site requests come, but no more.
  expect(new Set(ledAway)).toEqual(new Set([school.url('www')]));
  expect(strangers.flatMap((one) => secretsInRequest(one).map((kind) => `${kind} to ${one.url}`))).toEqual([]);
  // This makes sure that the search works.
  const kinds = new Set(school.requests.filter(isFriend).flatMap(secretsInRequest));
  expect(kinds).toEqual(new Set(['cookie', 'token', 'password']));
});

test('the next start sends the logs of earlier ones, once the home page is there, and removes them', async () => {
  const earlier = (await readdir(logFolder())).filter((name) => name.endsWith('.log'));
  expect(earlier).toHaveLength(3);
  school.requests.length = 0;
  const client = await startClient({ school, program, dataDir });
  await homeWindow(client);
  const upload = await school.waitFor(UPLOAD, patience);
  const { time } = await school.waitFor({ path: '/home' });
  expect(upload.time - time).toBeGreaterThan(3500);
  const parts = formParts(upload).map(({ name, filename, content }) => [name, filename ?? content.toString()]);
  const stamp = /^\d{4}-\d\d-\d\d-\d{6}/;
  expect(parts).toEqual([
    ['upload', expect.stringMatching(/-bootstrape\.zip$/)],
    ['source', 'win_stu'],
    ['type', 'win_stu'],
    ['logId', expect.stringMatching(stamp)],
    ['uid', '2222'],
  ]);
  expect(await filesIn(upload)).toEqual(expect.arrayContaining(earlier));
  expect(secretsInRequest(upload)).toEqual([]);
  await client.waitFor(async () => !(await readdir(logFolder())).some((name) => earlier.includes(name)));
  expect((await readdir(logFolder())).filter((name) => name.endsWith('.log'))).toHaveLength(3);
  await expect.poll(() => readdir(join(localFolder(client), 'uploadlog'))).toEqual([]);
});
