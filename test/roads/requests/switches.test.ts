import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Answer } from '@school/answers';
import type { School } from '@school/server';
import { startClient, type Client } from '@test/support/client';
import { ask, homeWindow } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const MATCH = '/pellamui/switch/match';

let school: School;
let client: Client;
let home: number;
beforeAll(async () => {
  school = await startTrialSchool();
  client = await startClient({ school });
  home = (await homeWindow(client)).pageId;
});
afterAll(() => school.close());

const switches = (): Promise<unknown> => client.do('store', { get: 'GRAY_CONFIG' });

const on = (val: string): object => ({ match: 1, val });
const closed = { open: 0, cosCpy: 0, preDownload: 0, classStep: 0 };
const fallBack = {
  ENABLE_AI: 1,
  useWebrtcAudio: 0,
  ENABLE_NSOCK: 0,
  ZUZEVOZ_OPTIMIZE: closed,
  PC_OFFLINE_RESOURCES: 0,
  WinStuKrtc2NewPlayer: 0,
  WinStuKrtc2NewPlayerEnableCache: 0,
};

/** The logins follow one another, and each starts with the switches of the one before. */
test.each<[what: string, answer: Answer, wanted: object]>([
  [
    'valid ones are kept',
    {
      body: {
        data: {
          pc_electron_model: on('1'),
          useWebrtcPlayerAudio: { match: 2, val: '1' },
          PC_ZUZEVOZ_OPTIMIZE: on('1'),
          WinStuKrtc2NewPlayer: on('1'),
        },
      },
    },
    {
      ENABLE_AI: false,
      useWebrtcAudio: 0,
      ZUZEVOZ_OPTIMIZE: { open: 1, cosCpy: 1, preDownload: 1, classStep: 0 },
      WinStuKrtc2NewPlayer: 1,
      BWBV_PERFORMANCE: { open: false, hit: 0, list: [] },
    },
  ],
  ['no answer leaves what is safe', { drop: true }, fallBack],
  [
    'for a switch that is off, no further data is requested',
    {
      body: {
        data: { pc_electron_model: on('no number'), PC_ZUZEVOZ_OPTIMIZE: on('0'), useWebrtcPlayerAudio: on('1') },
      },
    },
    { ENABLE_AI: true, ZUZEVOZ_OPTIMIZE: closed, useWebrtcAudio: 1 },
  ],
  ['a broken answer counts as none', { body: '{"data":' }, fallBack],
])('the switches of a login: %s', async (_what, answer, wanted) => {
  const undo = school.answer(MATCH, answer);
  school.requests.length = 0;
  await ask(client, home, 'SystemInfo', 'Login', '13800002222', '2222', 'cookie-of-2222');
  await expect.poll(switches).toMatchObject(wanted);
  undo();
  const [request] = school.requests.filter(({ path }) => path === MATCH);
  expect(request.headers.cookie).toContain('RAVOZO=cookie-of-2222');
});

test('if the service redirects to another host, that host does not get the login', async () => {
  const undo = school.answer(MATCH, { status: 307, headers: { location: school.url('elsewhere', '/switches') } });
  await ask(client, home, 'SystemInfo', 'Login', '13800002222', '2222', 'cookie-of-2222');
  const { body, headers } = await school.waitFor({ path: '/switches' });
  undo();
  expect(body.toString()).toContain('pc_electron_model');
  expect(headers.cookie).toBeUndefined();
});
