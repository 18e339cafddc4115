/*
 * Checks what becomes of the requests that pages make: rules from the school move some of them to
 * another host, and the client adds its mark and decides which cookies and secrets go along. Most
 * tests send requests from one shared page and then look in `school.requests` for where and how
 * they arrived. That list is emptied before each test, while cookies, the login and the rules
 * stay, so the order of the tests matters.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { hosts } from '@school/names';
import type { School } from '@school/server';
import { startClient, type Client } from '@test/support/client';
import { localFolder, machineFolder } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';
import { openPage, type TestPage } from './page';

let school: School;
let client: Client;
let page: TestPage;

/** The addresses at which requests for a path arrived, in order. */
const arrived = (path: string): string[] => school.requests.filter((one) => one.path === path).map(({ url }) => url);

beforeAll(async () => {
  school = await startTrialSchool();
  // Answers each path under these two folders on every host. The body is a script because one test
  // loads it as such.
  school.answer(
    { path: /^\/(liveui|plain)\// },
    { body: 'window.there = true', headers: { 'content-type': 'text/javascript' } },
  );
  client = await startClient({ school });
  page = await openPage(client, school);
});
afterAll(() => school.close());
beforeEach(() => {
  // The school goes on writing to this same list, so it is emptied and not replaced.
  school.requests.length = 0;
});

test('a data request is sent once, to the host that the rules name, with a header that names the client', async () => {
  // A cookie for the whole domain also fits the host to which the request is moved.
  await page.run('document.cookie = "seen=1; domain=korvani.test; secure"');
  await page.fetch(school.url('api', '/liveui/x?q=1'), { method: 'POST', body: '课', credentials: 'include' });
  // Looks at the path alone, so a second copy at another host would be found in `others`.
  const [request, ...others] = school.requests.filter(({ path }) => path === '/liveui/x');
  expect(others).toEqual([]);
  expect(request).toMatchObject({
    host: hosts.course,
    method: 'POST',
    query: { q: '1', na__krv_source__: 'winkorvani' },
    headers: { na__krv_source__: 'winkorvani', cookie: expect.stringContaining('seen=1') as string },
  });
  // The character takes three bytes in UTF-8, so a body that was re-encoded on the way would show
  // here.
  expect(request.body.toString()).toBe('课');
});

describe('a plain request of a pupil who is signed in', () => {
  const login = expect.stringMatching(/RAVOZO=\d+\./) as string;
  // Gives pairs of host and cookie header in the order of arrival, with undefined where no cookie
  // was sent.
  const cookiesAt = (path: string) =>
    school.requests.filter((one) => one.path === path).map(({ host, headers }) => [host, headers.cookie]);

  beforeAll(async () => {
    // One rule for each kind of target: the host of the courses, a second host that may have the
    // login, and a strange one that may not.
    const cfg = [
      { domain: hosts.course, patterns: ['/liveui/'] },
      { domain: hosts.velkina, patterns: ['/second/'] },
      { domain: hosts.elsewhere, patterns: ['/stranger/'] },
    ];
    const undo = school.answer('/tevconf/cloud/frontreqctrl', { body: { errNo: 0, data: { cfg } } });
    await page.run(`fetch('/passport/login', { method: 'POST', body: new URLSearchParams('phone=13800002222') })`);
    await client.waitFor(async () => {
      // Asks for the rules anew at each turn. The new rules are in force once a probe arrives at
      // the second host, and the login has to be sent before that.
      await page.run(`KCefClient.invokeMethod('RefreshCloudRules'); fetch('/second/probe')`);
      return cookiesAt('/second/probe').some(([host]) => host === hosts.velkina);
    });
    // Vitest calls the returned function after the tests of this group, which takes the special
    // rules away from the school.
    return undo;
  });

  test.each([
    ['/liveui/me', hosts.course, login],
    ['/second/me', hosts.velkina, login],
    ['/stranger/me', hosts.elsewhere, undefined],
  ])('to %s, which a rule moves to %s, has the login only at the school', async (path, host, cookie) => {
    await page.run(`fetch('${path}')`);
    expect(cookiesAt(path)).toEqual([[host, cookie]]);
  });

  // The two secrets have different limits: the second host still gets the login cookie but not the
  // `authorization` header, and the strange host gets neither.
  test.each([
    ['course', login, 'Bearer 1'],
    ['www', login, 'Bearer 1'],
    ['velkina', login, undefined],
    ['elsewhere', undefined, undefined],
  ] as const)('that is moved and then redirected to %s has only the secrets for it', async (name, cookie, proof) => {
    // The request is moved to the course host first, and that host then redirects it, so the
    // secrets are judged again for the new target.
    school.answer(`/liveui/to-${name}`, { status: 302, headers: { location: school.url(name, '/plain/end') } });
    await page.run(`fetch('/liveui/to-${name}', { headers: { authorization: 'Bearer 1' } })`);
    expect(cookiesAt('/plain/end')).toEqual([[hosts[name], cookie]]);
    const { headers } = await school.waitFor({ path: '/plain/end' });
    expect(headers.authorization).toBe(proof);
  });

  test('keeps its headers and options when it is moved, and the page sees the original address', async () => {
    // With `redirect: 'error'`, a move that the page could notice as a redirect would make `fetch`
    // fail. `String` turns such a failure into text, so it shows up in the comparison.
    const seen = await page.run(`(async () => {
      const ask = (url, options) => fetch(url, options).then(({ url, redirected }) => [url, redirected], String);
      return [
        await ask('/liveui/proof', { headers: { authorization: 'Bearer 1' } }),
        await ask('/liveui/straight', { redirect: 'error' }),
        await ask('/liveui/own', { mode: 'same-origin' }),
      ];
    })()`);
    expect(seen).toEqual(['proof', 'straight', 'own'].map((name) => [school.url('www', `/liveui/${name}`), false]));
    const [{ headers }] = school.requests.filter(({ path }) => path === '/liveui/proof');
    expect(headers).toMatchObject({ authorization: 'Bearer 1', referer: school.url('www', '/') });
    // The same header is dropped when a rule moves the request to the strange host.
    await page.run(`fetch('/stranger/proof', { headers: { authorization: 'Bearer 1' } })`);
    const [stranger] = school.requests.filter(({ path }) => path === '/stranger/proof');
    expect([stranger.host, stranger.headers.authorization]).toEqual([hosts.elsewhere, undefined]);
  });

  test('sends the cookies that earlier answers have set, until an answer deletes them', async () => {
    // The first cookie has no domain and is hidden from scripts, so the page can confirm the
    // second one alone through `document.cookie`.
    const given = ['seat=7; HttpOnly', 'everywhere=1; Domain=korvani.test; Path=/; Max-Age=60; Secure'];
    // Two ways to delete a cookie: a date in the past, and an age of zero.
    const taken = [
      'seat=; Expires=Thu, 01 Jan 1970 00:00:00 GMT',
      'everywhere=; Domain=korvani.test; Path=/; Max-Age=0',
    ];
    school.answer('/liveui/sit', { headers: { 'set-cookie': given } });
    school.answer('/liveui/rise', { headers: { 'set-cookie': taken } });
    expect(await page.run(`fetch('/liveui/sit').then(() => document.cookie)`)).toContain('everywhere=1');
    await page.run(`fetch('/liveui/seated')`);
    // The second request waits for the first, since the cookies are deleted by its answer.
    await page.run(`fetch('/liveui/rise').then(() => fetch('/liveui/gone'))`);
    const [[, seated], [, gone]] = ['/liveui/seated', '/liveui/gone'].map((path) => cookiesAt(path)[0]);
    // The lookaheads accept the three cookies in any order.
    expect(seated).toMatch(/(?=.*seat=7)(?=.*everywhere=1)(?=.*RAVOZO=)/);
    // Neither deleted cookie may appear, not even with an empty value, while the login stays.
    expect(gone).toMatch(/^(?!.*(seat|everywhere)=).*RAVOZO=/);
  });

  test('that has no login does not get one by being moved', async () => {
    await page.fetch('/liveui/anonymous', { credentials: 'omit' });
    expect(cookiesAt('/liveui/anonymous')).toEqual([[hosts.course, undefined]]);
  });
});

test.each<[what: string, path: string, wanted: string]>([
  ['an address with the flag', '/liveui/1?pc_ignore_cloud_match=1&b=2', 'api.korvani.test/liveui/1?b=2'],
  [
    'the flag without its value',
    '/liveui/2?pc_ignore_cloud_match=0',
    'api.korvani.test/liveui/2?pc_ignore_cloud_match=0',
  ],
  ['a doubled slash', '//plain/3?u=http://x/', 'api.korvani.test/plain/3?u=http://x/'],
  ['a doubled slash before a rule', '//liveui/4', 'course.korvani.test/liveui/4?na__krv_source__=winkorvani'],
  ['a source of its own', '/liveui/5?na__krv_source__=web', 'course.korvani.test/liveui/5?na__krv_source__=web'],
  ['what no rule names', '/plain/6?a=1', 'api.korvani.test/plain/6?a=1'],
  [
    'a query with the name of a local folder',
    '/plain/8?a=courseware_local_app',
    'api.korvani.test/plain/8?a=courseware_local_app',
  ],
  ['the mark of the main host', '/*needredirect*/plain/7?a=1', 'www.korvani.test/plain/7?a=1'],
])('%s arrives once', async (_what, path, wanted) => {
  await page.fetch(school.url('api', path));
  // The lookup uses the path of the wanted address, since the path that was asked for may have
  // changed on the way: `//plain/3` arrives as `/plain/3`.
  expect(arrived(new URL(`https://${wanted}`).pathname)).toEqual([`https://${wanted}`]);
});

test('requests for scripts and pictures are not moved, but have the client’s header', async () => {
  await page.load('script', school.url('api', '/liveui/x.js'));
  // The answer is a script and no picture, so loading fails. What counts is that the request was
  // sent.
  await page.load('img', school.url('api', '/liveui/x.png')).catch(() => {});
  // The client's own reports may arrive in between, so they are left out.
  expect(school.requests.filter(({ path }) => path.startsWith('/liveui/'))).toMatchObject([
    { url: school.url('api', '/liveui/x.js'), headers: { na__krv_source__: 'winkorvani' } },
    { url: school.url('api', '/liveui/x.png'), headers: { na__krv_source__: 'winkorvani' } },
  ]);
});

test('the log shows what has happened to requests', async () => {
  // The connection is dropped without an answer, which makes `fetch` fail; the log must name that
  // error.
  const undo = school.answer('/plain/broken', { drop: true });
  await page.fetch(school.url('api', '/plain/broken')).catch(() => {});
  undo();
  onTestFinished(school.answer('/plain/refused', { status: 500 }));
  await page.fetch(school.url('api', '/plain/refused'));
  await page.fetch(school.url('api', '/liveui/log'));
  const folder = join(localFolder(client), 'log');
  const [file] = (await readdir(folder)).filter((name) => name.endsWith('http.log'));
  const lines = [
    '请求发生错误 - [https://api.korvani.test/plain/broken] - 错误信息 - [net::ERR_EMPTY_RESPONSE --- xhr --- false]',
    '请求即将重定向 - [https://api.korvani.test/liveui/log]',
    '请求完成 - [https://course.korvani.test/liveui/log?na__krv_source__=winkorvani xhr, id=',
    /\[WARN\].*请求完成 - \[https:\/\/api\.korvani\.test\/plain\/refused xhr, .* - \[500\]/,
  ];
  await expect
    .poll(async () => {
      const text = await readFile(join(folder, file), 'utf8');
      // Keeps the entries that are still missing, so a failure shows which ones they are. The
      // pattern also ties the level WARN to the line with the status 500, because a dot does not
      // match a line break.
      return lines.filter((line) => (typeof line === 'string' ? !text.includes(line) : !line.test(text)));
    })
    .toEqual([]);
});

test('pages are moved, too, and keep the fragment of their address', async () => {
  const moved = await openPage(client, school, school.url('api', '/liveui/room#/seat'));
  // The added parameter has to stand before the fragment; behind `#` it would not reach the
  // server.
  expect(await moved.run('location.href')).toBe(
    `${school.url('course', '/liveui/room')}?na__krv_source__=winkorvani#/seat`,
  );
});

test('a class has its own rules, also for native parts, which end with the class', async () => {
  const file = join(machineFolder(client), 'Temp/rules.tmp');
  /** The patterns in the file for the native parts. */
  const rules = async (): Promise<string[][]> => {
    // The file has a list of rule sets, each with groups of patterns. The result is one flat list
    // of patterns for each set.
    const { rule } = JSON.parse(await readFile(file, 'utf8')) as { rule: { group: { patterns: string[] }[] }[] };
    return rule.map(({ group }) => group.flatMap(({ patterns }) => patterns));
  };
  // The first set holds the general rules and stays the same throughout. The second one is for the
  // class and is empty outside of it.
  const beforeClass = [expect.arrayContaining(['/liveui/']), []];
  expect(await rules()).toEqual(beforeClass);
  const option = JSON.stringify({ enter: school.url('course', '/classroom/1?lessonId=1&courseId=2') });
  await page.run(`KCefClient.invokeMethod('GoClassRoom', ${JSON.stringify(option)})`);
  await expect.poll(rules).toEqual([beforeClass[0], expect.arrayContaining(['/classroom/'])]);
  await page.fetch(school.url('api', '/classroom/x'));
  // The class's rules apply to requests of pages as well as to the file: this one was sent to the
  // `api` host.
  expect(arrived('/classroom/x')).toEqual([expect.stringContaining(hosts.course)]);
  // The page may be closed before it answers, since leaving closes its window.
  await page.run(`KCefClient.invokeMethod('ExitClassRoom')`).catch(() => {});
  // Leaving the class must empty the second set again and keep the first.
  await expect.poll(rules).toEqual(beforeClass);
});
