import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { askFrames } from '@test/support/askFrames';
import { startClient } from '@test/support/client';
import { openWindow, schoolOfFile } from '@test/support/home';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

/** Lists the replies that it gets, and runs code for the top frame. */
const listener = `<script>
  window.heard = [];
  for (const name of ['RetIsSupportEyepro', 'ReisPC'])
    window.KCefClient?.addEventListener(name, (payload) => heard.push([name, payload.fromid]));
  ${askFrames}
</script>`;

const frames = ['own site', 'other site', 'stranger'] as const;
type Frame = 'top' | (typeof frames)[number];

test('a reply reaches only the frame that has made the call, whatever its site', async () => {
  const urls = [school.url('course', '/frame'), school.url('velkina', '/frame'), school.url('elsewhere', '/frame')];
  school.answer('/frame', { body: listener });
  school.answer('/top', { body: listener + urls.map((url) => `<iframe src="${url}"></iframe>`).join('') });
  const client = await startClient({ school });
  const { id, pageId } = await openWindow(client, school.url('course', '/top'));
  const run = (frame: Frame, code: string): Promise<unknown> =>
    client.run(pageId, frame === 'top' ? code : `ask(window[${frames.indexOf(frame)}], ${JSON.stringify(code)})`);

  for (const frame of ['top', 'own site', 'other site'] as const) {
    await run(frame, 'KCefClient.invokeMethod("IsSupportEyepro")');
  }
  // The reply to this call marks the end, since replies keep their order.
  await run('own site', 'KCefClient.invokeMethod("isPC")');
  const heard = (frame: Frame): Promise<unknown> =>
    client.waitFor(async () => {
      const all = (await run(frame, 'heard')) as [name: string, fromid: unknown][];
      return all.some(([name]) => name === 'ReisPC') && all;
    });
  const end = ['ReisPC', null];
  expect(await heard('top')).toEqual([['RetIsSupportEyepro', id], end]);
  expect(await heard('own site')).toEqual([['RetIsSupportEyepro', urls[0]], end]);
  expect(await heard('other site')).toEqual([['RetIsSupportEyepro', urls[1]], end]);
  expect(await run('stranger', 'heard')).toEqual([]);

  // Each line that a frame writes to its console is logged once.
  expect(await run('own site', '[console === top.console, navigator === parent.navigator]')).toEqual([true, true]);
  for (const frame of ['own site', 'other site'] as const) await run(frame, `console.warn("written in ${frame}")`);
  const log = async (): Promise<string> => {
    const names = await readdir(client.dataDir, { recursive: true });
    return readFile(join(client.dataDir, names.find((name) => name.endsWith('fe.log')) ?? ''), 'utf8');
  };
  await client.waitFor(async () => (await log()).includes('written in other site'));
  expect((await log()).match(/written in .*site/g)).toEqual(['written in own site', 'written in other site']);
});
