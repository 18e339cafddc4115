import { existsSync, readFileSync, readlinkSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { hosts } from '@school/names';
import { loginHeader, newLogin } from '@school/services/passport';
import { startClient, type Client } from '@test/support/client';
import { ask, homeWindow, localFolder, logsOf, ownFolder, schoolOfFile } from '@test/support/home';
import { secrets, secretsBelow, secretsIn } from '@test/support/secrets';
import { isWindows } from '@test/support/windows/client';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();
school.answer('/echo', { body: {} });

/** Returns the cookie of a request that the client makes for the page. */
async function cookieOfClient(client: Client, page: number): Promise<string> {
  school.requests.length = 0;
  await ask(client, page, 'RetHttpRequest', 'HttpRequest', JSON.stringify({ url: school.url('api', '/echo') }));
  return (await school.waitFor('/echo')).headers.cookie ?? '';
}

test('a login reaches all pages and requests, appears in no log, and survives when the client is killed', async () => {
  const first = await startClient({ school });
  const home = await homeWindow(first);
  const ppapi = join(localFolder(first), 'config/ppapi.json');
  expect(existsSync(ppapi)).toBe(false);

  const told = await ask(first, home.pageId, 'SystemInfo', 'Login', '13800002222', '2222', secrets.cookie);
  expect(told).toMatchObject({ fromid: home.id, versionCode: '500', systemVersion: expect.any(String) as string });
  expect(readFileSync(ppapi, 'utf8')).toBe(
    '{"app-name":"korvani","app-version":"1.0.0_500","app-version-code":"500","tel":"13800002222",' +
      '"crash-url":"https://upload.korvani.test/uploader/v1/crash"}',
  );
  // The client asks for the rules and switches of this pupil, with the login.
  for (const path of ['/tevconf/cloud/frontreqctrl', '/pellamui/switch/match']) {
    const request = await school.waitFor((one) => one.path === path && `${one.url}${one.body}`.includes('2222'));
    expect(request.headers.cookie).toContain(`RAVOZO=${secrets.cookie}`);
  }
  expect(await cookieOfClient(first, home.pageId)).toContain(`RAVOZO=${secrets.cookie}`);
  await first.kill();
  expect(secretsBelow(join(localFolder(first), 'log'))).toEqual({});
  expect(secretsIn(first.output)).toEqual([]);
  // On Windows, the whole folder belongs to the account.
  if (!isWindows) expect(statSync(join(ownFolder(first), 'login.json')).mode & 0o777).toBe(0o600);

  school.requests.length = 0;
  const second = await startClient({ school, dataDir: first.dataDir });
  const again = await homeWindow(second);
  expect((await school.waitFor({ path: '/home' })).headers.cookie).toContain(`RAVOZO=${secrets.cookie}`);
  expect(await cookieOfClient(second, again.pageId)).toContain(`RAVOZO=${secrets.cookie}`);

  await second.run(again.pageId, 'KCefClient.invokeMethod("LogOut")');
  await expect.poll(() => second.run(again.pageId, 'document.cookie')).not.toContain('RAVOZO');
  expect(await cookieOfClient(second, again.pageId)).not.toContain('RAVOZO');
  expect(await second.do('store', { get: 'appInfo' })).toMatchObject({ uid: '2222' });
  await second.kill();

  school.requests.length = 0;
  const third = await startClient({ school, dataDir: first.dataDir });
  await homeWindow(third);
  expect((await school.waitFor({ path: '/home' })).headers.cookie ?? '').not.toContain('RAVOZO');
});

test.skipIf(isWindows)(
  'without the tick, the next start signs out, unless the client had to end by itself',
  async () => {
    const storage = { auto_login: 'false', is_login: 'true', win_student_userInfo: '{"uname":"小满"}' };
    const signIn = async (client: Client): Promise<void> => {
      const { pageId } = await homeWindow(client);
      await client.run(pageId, `void Object.assign(localStorage, ${JSON.stringify(storage)})`);
      await ask(client, pageId, 'SystemInfo', 'Login', '13800002222', '2222', secrets.cookie);
      await client.waitFor(
        () => savedPages(client).includes('小满') && existsSync(join(ownFolder(client), 'login.json')),
      );
    };
    const savedPages = (client: Client) =>
      readFileSync(join(localFolder(client), 'cache/krvLocalStorage.json'), 'utf8');
    const first = await startClient({ school });
    await signIn(first);
    await first.kill('SIGTERM');

    school.requests.length = 0;
    const second = await startClient({ school, dataDir: first.dataDir });
    const { pageId } = await homeWindow(second);
    const { host, headers } = await school.waitFor('/session/pc/logout');
    expect([host, headers.cookie]).toEqual(['passport.korvani.test', `RAVOZO=${secrets.cookie}`]);
    expect((await school.waitFor({ path: '/home' })).headers.cookie ?? '').not.toContain('RAVOZO');
    const left = `Object.keys(${JSON.stringify(storage)}).filter((key) => localStorage[key])`;
    expect(await second.run(pageId, left)).toEqual(['auto_login']);
    expect(savedPages(second)).not.toContain('小满');
    expect(secretsBelow(join(localFolder(second), 'log'))).toEqual({});

    await signIn(second);
    const browser = readlinkSync(join(ownFolder(second), 'browser/SingletonLock'))
      .split('-')
      .at(-1);
    process.kill(Number(browser), 'SIGSEGV');
    await second.ended;
    school.requests.length = 0;
    await homeWindow(await startClient({ school, dataDir: first.dataDir }));
    expect((await school.waitFor({ path: '/home' })).headers.cookie).toContain(secrets.cookie);
  },
);

test('after the client was killed, pages at the school’s second domain still have the login', async () => {
  const signOn = `https://${hosts.velkina}/sign-on`;
  school.answer(signOn.slice(signOn.lastIndexOf('/')), (request) => ({
    headers: loginHeader(request, secrets.cookie, '; SameSite=None'),
  }));
  const atSecond = async (client: Client, page: number): Promise<string | undefined> => {
    school.requests.length = 0;
    await client.run(page, `fetch('${signOn}', { credentials: 'include' }).then(() => {})`);
    return (await school.waitFor('/sign-on')).headers.cookie;
  };
  const first = await startClient({ school });
  const { pageId } = await homeWindow(first);
  await atSecond(first, pageId);
  await ask(first, pageId, 'SystemInfo', 'Login', '13800002222', '2222', secrets.cookie);
  await first.waitFor(() => existsSync(join(ownFolder(first), 'login.json')));
  await first.kill();
  const second = await startClient({ school, dataDir: first.dataDir });
  expect(await atSecond(second, (await homeWindow(second)).pageId)).toContain(`RAVOZO=${secrets.cookie}`);
});

test('a login that the school renews or ends in an answer is at once that of all pages and requests', async () => {
  let latest = newLogin(2222);
  school.answer('/renew', (request) => ({
    headers: {
      ...loginHeader(request, (latest = newLogin(2222)), '; SameSite=None'),
      'access-control-allow-origin': request.headers.origin ?? '*',
      'access-control-allow-credentials': 'true',
    },
    body: { latest },
  }));
  school.answer('/end', (request) => ({ headers: loginHeader(request, ''), body: {} }));
  school.answer('/stranger', {
    body: `<script>
      fetch('${school.url('www', '/renew')}', { credentials: 'include' }).finally(() => parent.postMessage('done', '*'));
    </script>`,
  });
  const client = await startClient({ school });
  const { pageId } = await homeWindow(client);
  const loginsOf = (cookie = ''): string[] => cookie.match(/(?<=RAVOZO=)[^;]*/g) ?? [];
  const ofPages = async (): Promise<string[]> => {
    school.requests.length = 0;
    await client.run(pageId, `fetch('/echo').then(() => {})`);
    return [...new Set(loginsOf((await school.waitFor('/echo')).headers.cookie))];
  };
  const ofClient = async (): Promise<string[]> => loginsOf(await cookieOfClient(client, pageId));
  const byClient = (path: string) =>
    ask(client, pageId, 'RetHttpRequest', 'HttpRequest', JSON.stringify({ url: school.url('api', path) }));

  // The browser does not know this login. The client puts it there, beside the place that the school's answers name.
  await ask(client, pageId, 'SystemInfo', 'Login', '13800002222', '2222', latest);
  await client.run(
    pageId,
    `fetch('/renew').then(async (answer) => console.log('renewed', (await answer.json()).latest))`,
  );
  expect([await ofClient(), await ofPages()]).toEqual([[latest], [latest]]);
  expect(logsOf(client)).toContain('renewed ***');
  await byClient('/renew');
  expect([await ofClient(), await ofPages()]).toEqual([[latest], [latest]]);
  expect(readFileSync(join(ownFolder(client), 'login.json'), 'utf8')).toContain(`"${latest}"`);

  const own = latest;
  await client.run(
    pageId,
    `new Promise((done) => {
      addEventListener('message', done, { once: true });
      document.body.append(Object.assign(document.createElement('iframe'), { src: '${school.url('elsewhere', '/stranger')}' }));
    }).then(() => {})`,
  );
  expect(latest).not.toBe(own);
  expect(await ofClient()).toEqual([own]);

  await byClient('/renew');
  await byClient('/end');
  expect([await ofClient(), await ofPages()]).toEqual([[], []]);
  expect(existsSync(join(ownFolder(client), 'login.json'))).toBe(false);

  // The school answers a request of one pupil only when the next one has signed in.
  const signIn = (login: string) => ask(client, pageId, 'SystemInfo', 'Login', '13800002222', '2222', login);
  let answer = (): void => {};
  const isNext = new Promise<void>((done) => (answer = done));
  school.answer('/late', (request) => isNext.then(() => ({ headers: loginHeader(request, 'late') })));
  await signIn('first');
  const answered = client.run(pageId, `fetch('/late').then(() => {})`);
  await school.waitFor('/late');
  await client.run(pageId, 'KCefClient.invokeMethod("LogOut")');
  await expect.poll(ofPages).toEqual([]);
  await signIn('next');
  answer();
  await answered;
  expect([await ofClient(), await ofPages()]).toEqual([['next'], ['next']]);
});

test('a pupil signs in and out at the school’s home page', async () => {
  const first = await startClient({ school });
  const home = await homeWindow(first);
  const shows = (client: Client, id: string) =>
    client.waitFor(() => client.run(home.pageId, `!document.getElementById('${id}').hidden`));
  await shows(first, 'signIn');
  await first.run(home.pageId, `phone.value = '13812345678'; document.querySelector('#signIn button').click()`);
  await shows(first, 'signOut');
  // The page cannot read the cookie: the client takes it from the browser.
  await first.waitFor(() => existsSync(join(ownFolder(first), 'login.json')));
  await first.kill();

  const second = await startClient({ school, dataDir: first.dataDir });
  await homeWindow(second);
  await shows(second, 'signOut');
  expect(await second.run(home.pageId, 'greeting.textContent')).toContain('同学5678');
  await second.run(home.pageId, 'signOut.click()');
  await shows(second, 'signIn');
  await second.waitFor(() => !existsSync(join(ownFolder(second), 'login.json')));
});
