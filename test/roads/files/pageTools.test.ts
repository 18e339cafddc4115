/*
 * Two tools are tried on one page of a trial school: a tint over the page, and pictures of it that
 * are saved as JPEG files. The tint is judged by the colour of a single pixel in a picture of the
 * window, and a counter in the page tells whether clicks still arrive. Saved pictures are judged
 * by their path and by the size that sizeOf reads from their bytes. The school starts before the
 * test and closes after it, and the steps build on each other, because the page stays tinted while
 * its pictures are taken.
 */
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { startClient } from '@test/support/client';
import { clientPath, testPath } from '@test/support/clientSystem';
import { pixel } from '@test/support/pictures';
import { patience } from '@test/support/home';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 180_000 });

let school: School;
beforeAll(async () => {
  school = await startTrialSchool();
});
afterAll(() => school.close());

const page = `<!doctype html><title>Room</title><body style="margin:0;background:#fff">
<button style="position:fixed;left:100px;top:100px;width:100px;height:50px" onclick="window.clicks = (window.clicks || 0) + 1">
</button>`;

/** Width and height of a JPEG, from its frame header. */
async function sizeOf(path: string): Promise<[width: number, height: number]> {
  const file = await open(path);
  const bytes = await file.readFile();
  await file.close();
  // A JPEG starts with these two bytes, so another format fails here and not in the search below.
  expect(bytes.readUInt16BE(0)).toBe(0xffd8);
  let at = 2;
  // A segment is a two-byte marker and a length that counts itself but not the marker. With a
  // length of 16 at position 2, the next marker is at 2 + 2 + 16 = 20. Without a frame header,
  // reading past the end throws, so the loop cannot run forever.
  while (![0xffc0, 0xffc2].includes(bytes.readUInt16BE(at))) at += 2 + bytes.readUInt16BE(at + 2);
  // After the marker, the length and one byte of precision come the height at 5 and then the width
  // at 7.
  return [bytes.readUInt16BE(at + 7), bytes.readUInt16BE(at + 5)];
}

test('eye protection tints a page without blocking it, and pictures of a page are written as requested', async () => {
  // This policy blocks inline style elements, so the tint has to work without one. The style
  // attributes of the page are not affected.
  const headers = { 'content-security-policy': "style-src-elem 'self'" };
  school.answer('/room', { headers, body: page });
  const client = await startClient({ school });
  const { id, pageId } = await client.do('open', { url: school.url('course', '/room') }, patience);
  // The point lies outside the button, on the plain background.
  const colour = async (): Promise<string> => pixel(await client.picture(id), 400, 300);
  await client.waitFor(async () => (await colour()) === '#ffffff');

  // This is white below a tint of 30 percent.
  const tinted = '#effaf1';
  await client.do('eyeCare', { page: pageId, on: true });
  // Turning it on twice must not add a second layer, which would give a deeper colour than the
  // expected one.
  await client.do('eyeCare', { page: pageId, on: true });
  await client.waitFor(async () => (await colour()) === tinted);
  // This is the middle of the button: 100 + 100 / 2 and 100 + 50 / 2.
  await client.click(id, 150, 125);
  expect(await client.waitFor(() => client.run(pageId, 'window.clicks'))).toBe(1);
  // The timer lets this call return before the reload takes its page away.
  await client.run(pageId, 'void setTimeout(() => location.reload())');
  // The counter is lost with the old document, so its absence shows that the new one is there.
  await client.waitFor(() => client.run(pageId, '!window.clicks'));
  await client.waitFor(async () => (await colour()) === tinted);
  expect(await client.run(pageId, 'document.querySelectorAll("#eyeProtection").length')).toBe(1);

  const options = {
    saveTo: clientPath(`${client.dataDir}/shots/`),
    fileName: 'room',
    rect: { x: 10, y: 10, width: 300, height: 200 },
  };
  const shoot = async (more: object) => testPath(await client.do('shoot', { page: pageId, ...more }));
  const file = await shoot({ options });
  expect(file).toBe(join(client.dataDir, 'shots/room.jpeg'));
  expect(await sizeOf(file)).toEqual([300, 200]);
  // If the window is not found, the sizes are undefined and the comparison fails with a readable
  // message.
  const { bounds } = (await client.windows()).find((window) => window.id === id) ?? {};
  expect(await sizeOf(await shoot({}))).toEqual([bounds?.width, bounds?.height]);

  await client.do('eyeCare', { page: pageId, on: false });
  await client.waitFor(async () => (await colour()) === '#ffffff');
  await client.do('eyeCare', { page: pageId, on: true });
  await client.waitFor(async () => (await colour()) === tinted);
});
