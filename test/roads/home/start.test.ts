/*
 * Starts the client twice on the same data folder and looks at each start from two sides: what the
 * home page hears through its `KCefClient` listener, and what the client writes to its output. The
 * page collects the payloads in `heard`, and the test reads them back by running code in the page.
 * The second start depends on the first, because the folder is what links them.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startClient } from '@test/support/client';
import { homeWindow, ownFolder, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();

const homePage = `<!doctype html><title>Home</title><p>Lessons</p><script>
  window.heard = [];
  KCefClient.addEventListener('SystemInfo', (payload) => heard.push(payload));
</script>`;

test('the home page gets facts about the machine, and the school is told of the start', async () => {
  school.answer({ path: '/home' }, { body: homePage });
  // This version has never been started here, so the client asks for the hardware.
  const dataDir = await testFolder();
  await mkdir(ownFolder({ dataDir }), { recursive: true });
  await writeFile(join(ownFolder({ dataDir }), 'config.json'), '{}');
  const client = await startClient({ school, dataDir });
  const home = await homeWindow(client);
  // An empty array is truthy, so null has to stand for a page that has heard nothing yet.
  const [facts] = (await client.waitFor(async () => {
    const heard = (await client.run(home.pageId, 'heard')) as unknown[];
    return heard.length > 0 ? heard : null;
  })) as Record<string, unknown>[];
  // The payload must carry the id of the window that hears it.
  expect(facts).toMatchObject({ fromid: home.id, VersionName: '1.0.0', networkType: 'WIFI' });
  const { width } = (await client.run(home.pageId, '({ width: screen.width })')) as { width: number };
  expect(facts.ResolutionX).toBe(width);

  expect(client.output).not.toContain('sysinfo already exists');

  // At the second start of this version, the facts are already known.
  await client.kill();
  const second = await startClient({ school, dataDir });
  await homeWindow(second);
  expect(second.output).toContain('sysinfo already exists');
});
