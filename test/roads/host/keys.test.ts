import { expect, test } from 'vitest';
import { hasDisplay, openDisplayHere } from '@test/support/display';
import { openHost } from '@test/support/host';

const SCHOOL = 'https://www.school.test/';
const HELD = ['ctrl', 'shift', 'alt'];
/** All combinations of these keys, including none. */
const combinations = Array.from({ length: 8 }, (_, bits) => HELD.filter((_, index) => bits & (1 << index)));

test.skipIf(!hasDisplay)('no key, menu or click opens a part of the browser', { timeout: 240_000 }, async () => {
  const display = await openDisplayHere({ desktopKeys: false });
  const page = `<header style="app-region: drag; height: 40px"></header>
    <textarea>some words</textarea>`;
  const host = await openHost({ [SCHOOL]: '<p>text</p>', [`${SCHOOL}field`]: page }, { headless: false });
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  let closed = 0;
  window.on('close', (event) => {
    closed++;
    event.preventDefault();
  });
  const sizeOf = (): Promise<unknown> => window.page.run('[innerWidth, innerHeight]');
  const seen = await display.newWindows();

  const pressAll = async (): Promise<void> => {
    await window.page.run('kept = true');
    const size = await sizeOf();
    for (const held of combinations) {
      [closed, seen.length] = [0, 0];
      await display.pressAll(...held);
      const isClosing = held.join() === 'alt';
      await expect.poll(() => closed).toBe(isClosing ? 1 : 0);
      expect([held, seen, await sizeOf()]).toEqual([held, [], size]);
    }
    expect([closed, await window.page.run('kept')]).toEqual([0, true]);
  };
  // Before a page is loaded, it has no scripts that could catch a key.
  await pressAll();
  await window.page.load(SCHOOL);
  await pressAll();
  // A dialog of the browser would lie in the window itself, and take the keys until one of them closes it.
  display.press('ctrl+u');
  await window.page.run('new Promise((done) => setTimeout(done, 500))');
  expect(await window.page.run('document.hasFocus()')).toBe(true);

  await window.page.load(`${SCHOOL}field`);
  // In a browser, the header that moves the window has a menu, and so has a text field.
  const { x, y } = display.activeWindow();
  const clicks = [
    [300, 20],
    [300, 200],
    [40, 60],
  ];
  seen.length = 0;
  for (const [left, top] of clicks) {
    display.rightClick(x + left, y + top);
    // A menu takes a moment to appear.
    await window.page.run('new Promise((done) => setTimeout(done, 500))');
    expect([left, top, seen]).toEqual([left, top, []]);
  }

  // While the first window opens, nobody refuses the browser's keys yet. What they open is closed.
  const { targetId } = await host['pipe'].send('Target.createTarget', { url: 'chrome://history/' });
  const present = async () =>
    (await host['pipe'].send('Target.getTargets')).targetInfos.map((target) => target.targetId);
  await expect.poll(present).not.toContain(targetId);
});
