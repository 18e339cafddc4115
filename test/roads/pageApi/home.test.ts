import { expect, test, vi } from 'vitest';
import { startClient } from '@test/support/client';
import { homeWindow, schoolOfFile } from '@test/support/home';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

const homePage = `<!doctype html><title>Home</title><p>Lessons</p><script>
  window.heard = [];
  KCefClient.addEventListener('RetMax', (payload) => heard.push(payload));
</script>`;

test('the home page can maximise, restore and close its window', async () => {
  school.answer({ path: '/home' }, { body: homePage });
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const run = (code: string): Promise<unknown> => client.run(home.pageId, code);
  const heard = (count: number): Promise<unknown> => client.waitFor(() => run(`heard.length >= ${count} && heard`));
  const done = { errNo: 0, errMsg: '', fromid: home.id };
  expect(await run('[ele_winId, KCefClient.__containerId__, KCefClient.currentWindow.id]')).toEqual(
    Array(3).fill(home.id),
  );

  await run('KCefClient.invokeMethod("Max")');
  expect(await heard(1)).toEqual([{ ...done, isFullScreen: true }]);
  await expect.poll(() => run('innerWidth')).toBeGreaterThan(1070);
  await run('KCefClient.invokeMethod("Max")');
  expect(await heard(2)).toEqual([
    { ...done, isFullScreen: true },
    { ...done, isFullScreen: false },
  ]);
  // The window really has this size, not only according to the client.
  await expect.poll(() => run('[innerWidth, innerHeight]')).toEqual([1070, 680]);
  expect((await client.windows())[0].bounds).toMatchObject({ width: 1070, height: 680 });

  // The page may be closed before it answers.
  await run('KCefClient.close()').catch(() => undefined);
  await client.ended;
});

test('if the school answers with an error, the error page replaces the home page', async () => {
  school.answer({ path: '/home' }, { status: 404 });
  const client = await startClient({ school, runtime: { winError: 'loading/index.html' } });
  await homeWindow(client, '/loading/');
});
