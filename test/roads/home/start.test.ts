import { expect, test, vi } from 'vitest';
import { startClient } from '@test/support/client';
import { homeWindow, schoolOfFile } from '@test/support/home';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

const homePage = `<!doctype html><title>Home</title><p>Lessons</p><script>
  window.heard = [];
  KCefClient.addEventListener('SystemInfo', (payload) => heard.push(payload));
</script>`;

test('the home page hears of the machine, and the school of the start', async () => {
  school.answer({ path: '/home' }, { body: homePage });
  const client = await startClient({ school });
  const home = await homeWindow(client);
  const [facts] = (await client.waitFor(async () => {
    const heard = (await client.run(home.pageId, 'heard')) as unknown[];
    return heard.length > 0 ? heard : null;
  })) as Record<string, unknown>[];
  expect(facts).toMatchObject({ fromid: home.id, VersionName: '1.0.0', networkType: 'WIFI' });
  const { width } = (await client.run(home.pageId, '({ width: screen.width })')) as { width: number };
  expect(facts.ResolutionX).toBe(width);

  // The second start of this version knows the machine already.
  await client.kill();
  const second = await startClient({ school, dataDir: client.dataDir });
  await homeWindow(second);
  expect(second.output).toContain('sysinfo already exists');
});
