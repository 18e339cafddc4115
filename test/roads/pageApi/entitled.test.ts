import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startClient } from '@test/support/client';
import { writing } from '@test/support/clientSystem';
import { homeWindow, openWindow, schoolOfFile } from '@test/support/home';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

/** A page that looks for the page API, and tries to run a program through anything that it finds. */
const stranger = (command: string): string => `<!doctype html><title>Stranger</title><script>
  const names = ['KCefClient', 'InvokeMethodBody', '_BindToParent', 'client_localStorage', 'ZI2Dodeve', 'ele_winId'];
  const found = names.filter((name) => name in window);
  const call = ['send', 'DELEGATE_METHOD', [['PCTryExec', 1, ${JSON.stringify(command)}]]];
  const frame = document.createElement('iframe');
  document.documentElement.append(frame);
  for (const scope of [window, frame.contentWindow]) {
    for (const text of ['j' + JSON.stringify(call), JSON.stringify(call)]) scope.clientToHost?.(text);
  }
  new Image().src = '/told?found=' + found;
</script>`;

test('strangers’ pages have no page API, their forged calls are ignored, and no window shows them', async () => {
  const client = await startClient({ school });
  const file = (name: string): string => join(client.dataDir, name);
  school.answer('/stranger', { body: stranger(writing('forged', file('forged'))) });
  school.answer('/school', { body: `<iframe src="${school.url('elsewhere', '/stranger')}"></iframe>` });
  const { pageId } = await openWindow(client, school.url('course', '/school'));
  const told = { path: '/told' };
  expect((await school.waitFor(told)).query).toEqual({ found: '' });

  // The same call from a page of the school works.
  await client.run(
    pageId,
    `KCefClient.invokeMethod('PCTryExec', ${JSON.stringify(writing('called', file('called')))})`,
  );
  await client.waitFor(() => existsSync(file('called')));

  expect(existsSync(file('forged'))).toBe(false);

  const stays = school.url('course', '/school');
  for (const away of [school.url('elsewhere', '/away'), 'https://course.korvani.test@www.elsewhere.test/away']) {
    await client.run(pageId, `location.href = ${JSON.stringify(away)}`);
    await client.waitFor(async () => (await client.asked()).some(({ value }) => value === away));
    expect(await client.run(pageId, 'location.href')).toBe(stays);
  }
  expect(school.requests.filter(({ path }) => path === '/away')).toEqual([]);
});

test('a page cannot make a call in the name of another window', async () => {
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const { pageId } = await openWindow(client, school.url('course'));
  await client.run(
    pageId,
    `window.ele_winId = ${home.id};
    KCefClient.addEventListener('RetMax', (payload) => (window.heard = payload));
    KCefClient.invokeMethod('ErrorExit');
    KCefClient.invokeMethod('Max');`,
  );
  const heard = await client.waitFor(() => client.run(pageId, 'window.heard'));
  expect(heard).toEqual({ errNo: 1, errMsg: 'refused', fromid: home.id });
  expect(client.output).toMatch(/ErrorExit: refused/);
  expect((await client.windows()).map(({ id }) => id)).toContain(home.id);
});
