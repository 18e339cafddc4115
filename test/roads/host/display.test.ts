import { expect, test, vi } from 'vitest';
import type { Rect } from '@/shell';
import { startClient } from '@test/support/client';
import { hasDisplay, openDisplay, openDisplayHere } from '@test/support/display';
import { homeWindow, patience } from '@test/support/home';
import { openHost } from '@test/support/host';
import { pixel } from '@test/support/pictures';
import { startTrialSchool } from '@test/support/trial/school';

test.skipIf(!hasDisplay)('on a display the home window can be moved and closed as a person does it', async () => {
  const school = await startTrialSchool();
  const display = await openDisplay();
  const client = await startClient({ school, display: display.name });
  const home = await homeWindow(client);
  // The page has the requested size. The browser adds a thin border and no title bar.
  await expect.poll(() => client.run(home.pageId, '[innerWidth, innerHeight]')).toEqual([1070, 680]);
  await client.waitFor(() => display.activeWindow().width > 1000);
  const before = display.activeWindow();
  expect([before.width - 1070, before.height - 680]).toEqual([8, 8]);
  expect([before.x, before.y]).toEqual([(1280 - 1070) / 2, (800 - 680) / 2]);

  // The person drags the page's own header. A busy window follows late and stops a little short.
  const moved = await client.waitFor(() => {
    display.drag(before.x + 300, before.y + 20, 60, 40);
    const now = display.activeWindow();
    return now.x > before.x + 20 && now.y > before.y + 10 ? now : null;
  });
  display.drag(moved.x + 400, moved.y + 400, 60, 40);
  expect(display.activeWindow()).toEqual(moved);

  // The person clicks the page's own close button.
  const cross = `document.querySelector('header [value=quit]').getBoundingClientRect().toJSON()`;
  const { x, y } = (await client.run(home.pageId, cross)) as Rect;
  display.click(moved.x + x + 20, moved.y + y + 20);
  expect(await client.ended).toMatchObject({ code: 0, stderr: '' });
  await school.close();
});

test.skipIf(!hasDisplay)(
  'at the very first start, too, the first window opens in the middle of the screen',
  async () => {
    const display = await openDisplayHere();
    const firstWindow = { width: 960, height: 600 };
    // The profile is one that has never had a window.
    const host = await openHost({}, { headless: false, firstWindow });
    host.windows.create(firstWindow);
    const desktop = '#000000';
    const beside: string[] = [];
    await vi.waitUntil(
      () => {
        const picture = display.picture();
        beside.push(pixel(picture, 100, 60));
        return pixel(picture, 640, 300) !== desktop && display.activeWindow().x === 160;
      },
      { timeout: patience, interval: 10 },
    );
    expect(new Set(beside)).toEqual(new Set([desktop]));
  },
);

test.skipIf(!hasDisplay)('the client knows when a person minimises its window and brings it back', async () => {
  const school = await startTrialSchool();
  const display = await openDisplay();
  const client = await startClient({ school, display: display.name });
  const { pageId } = await homeWindow(client);
  await client.waitFor(() => display.activeWindow().width > 1000);
  const isSeen = (seen: boolean) => client.waitFor(async () => (await client.windows())[0].visible === seen);
  const window = display.inFront();
  const { width } = display.activeWindow();

  // This is done twice: the second time only works if the client has noticed that the window came back.
  for (let turn = 0; turn < 2; turn++) {
    await client.run(pageId, 'KCefClient.invokeMethod("Mini")');
    await client.waitFor(() => client.run(pageId, 'document.hidden'));
    display.bringBack(window);
    await isSeen(true);
  }
  await client.waitFor(() => display.activeWindow().width === width);
  display.minimize(window);
  await isSeen(false);
  // The launch window has left an empty window, which looks the same in a task bar.
  display.bringBack(display.listed()[0]);
  await isSeen(true);
  // The desktop takes a moment longer, and would ignore a command for a window that it has not brought back yet.
  await client.waitFor(() => display.inFront() === window);
  display.minimize(window);
  await isSeen(false);
  // A second start shows the client again.
  await (
    await startClient({ school, display: display.name, dataDir: client.dataDir })
  ).ended;
  await isSeen(true);
  await school.close();
});

test.skipIf(!hasDisplay)('a person can resize and maximise the home window, and change the screen', async () => {
  const school = await startTrialSchool();
  const display = await openDisplay({ panel: true });
  const client = await startClient({ school, display: display.name });
  const { pageId } = await homeWindow(client);
  const width = (wanted: number): Promise<unknown> => client.waitFor(() => display.activeWindow().width === wanted);
  await width(1078);

  // The window's corner follows the mouse, and returns when the button is released.
  const { x, y, height } = display.activeWindow();
  await client.waitFor(() => {
    display.drag(x + 1078 - 2, y + height - 2, -300, -200);
    return display.activeWindow().width < 1000;
  });
  await width(1078);
  expect(display.activeWindow()).toEqual({ x, y, width: 1078, height });

  await client.run(pageId, `KCefClient.addEventListener('RetMax', (answer) => (window.heard = answer.isFullScreen))`);
  const doubleClick = async (isLarge: boolean): Promise<void> => {
    const window = display.activeWindow();
    // The place changes, because the browser would count on at the same place, to a third and fourth click.
    display.click(window.x + (isLarge ? 300 : 400), window.y + 20, 2);
    await client.waitFor(async () => (await client.run(pageId, 'window.heard')) === isLarge);
  };
  await doubleClick(true);
  await width(1280);
  await doubleClick(false);
  await width(1078);
  // The page's own button then restores the window, as the person expects.
  await doubleClick(true);
  await client.run(pageId, `KCefClient.invokeMethod('Max')`);
  await width(1078);

  // On a smaller screen the whole window stays within reach, above the task bar.
  display.resize('1024x600');
  await expect.poll(() => display.activeWindow()).toEqual({ x: 0, y: 0, width: 1024, height: 570 });
  display.resize('1280x800');
  await width(1078);
  await school.close();
});

test.skipIf(!hasDisplay)('a window that opens beside a maximised one has its own size once it is shown', async () => {
  await openDisplayHere();
  const host = await openHost({}, { headless: false });
  const open = async (isMaximized: boolean): Promise<unknown> => {
    const window = host.windows.create({ show: false, width: 900, height: 500 });
    if (isMaximized) window.maximize();
    await window.page.load('https://www.school.test/');
    window.show();
    await vi.waitUntil(async () => (await window.page.run('document.hidden')) === false, { timeout: 20_000 });
    // The desktop makes a window larger only after it has shown it.
    await new Promise((done) => setTimeout(done, 1500));
    return window.page.run('[innerWidth, innerHeight]');
  };
  expect(await open(true)).toEqual([1280, 800]);
  expect(await open(false)).toEqual([900, 500]);
});
