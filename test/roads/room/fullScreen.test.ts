import { expect, test, vi } from 'vitest';
import type { WindowInfo } from '@test/support/control';
import { hasDisplay, openDisplay } from '@test/support/display';
import { schoolOfFile } from '@test/support/home';
import { Pupil } from './classes';

vi.setConfig({ testTimeout: 120_000 });

const school = await schoolOfFile();

/** Nothing lies here in a page. The click gives it the keyboard, without which it gets no full screen. */
const MARGIN = [4, 400] as const;

test('the home page and a class can use the full screen, and their windows then have their old size', async () => {
  const pupil = await Pupil.start(school);
  const { client, home } = pupil;
  const expectPage = (page: number, ...state: [isFull: boolean, width: number]): Promise<void> =>
    expect.poll(() => client.run(page, '[document.fullscreenElement !== null, innerWidth]')).toEqual(state);
  const fill = async ({ id, pageId }: WindowInfo): Promise<void> => {
    await client.click(id, ...MARGIN);
    await client.run(pageId, 'document.documentElement.requestFullscreen()');
    await expectPage(pageId, true, 1920);
  };

  // A window that has just appeared is still being moved to its place, which would end its page's full screen. When a
  // picture of it can be taken, it is there.
  await client.picture(home.id);
  // The home window stays large until it gets the focus again, as it does after a class.
  await fill(home);
  await client.run(home.pageId, 'new Promise((done) => setTimeout(done, 500)).then(() => document.exitFullscreen())');
  await expectPage(home.pageId, false, 1920);

  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const room = await pupil.inRoom(1);
  const max = (): Promise<unknown> =>
    client.run(room.pageId, 'ZI2Dodeve.invokeMethod.max().then(({ data }) => data.isFullScreen)');
  // The window enters the full screen first by itself, as on a desktop with a task bar, and then through its page.
  for (const enter of [() => pupil.ask(room, 'currentWindow.setFullScreen(true)'), () => fill(room)]) {
    await enter();
    expect(await max()).toBe(false);
    await expectPage(room.pageId, false, 1070);
    expect(await max()).toBe(true);
    await expectPage(room.pageId, false, 1920);
  }
  await pupil.leave(room);
  await pupil.atHome();
  await expectPage(home.pageId, false, 1070);
});

test.skipIf(!hasDisplay)('after full screen, the home window is small again when it next gets the focus', async () => {
  const display = await openDisplay();
  const { client, home } = await Pupil.start(school, display.name);
  await client.waitFor(() => display.activeWindow().width === 1078);
  const window = display.inFront();
  const pause = 'new Promise((done) => setTimeout(done, 500))';
  await client.click(home.id, ...MARGIN);
  await client.run(home.pageId, `document.documentElement.requestFullscreen().then(() => ${pause})`);
  await client.run(home.pageId, `document.exitFullscreen().then(() => ${pause})`);
  await client.waitFor(() => display.activeWindow().width === 1280);
  display.openOther();
  // The home window loses the focus before the other one has it.
  await client.waitFor(() => display.inFront() !== window);
  await client.waitFor(() => client.run(home.pageId, '!document.hasFocus()'));
  display.bringBack(window);
  await client.waitFor(() => display.activeWindow().width === 1078);
});

test.skipIf(!hasDisplay)('a class covers the task bar and each new screen, even after Escape was held', async () => {
  const display = await openDisplay({ panel: true });
  const pupil = await Pupil.start(school, display.name);
  const { client } = pupil;
  await pupil.enter({ enter: pupil.roomUrl({ lessonId: 1 }) });
  const room = await pupil.inRoom(1);
  const hasSize = (width: number, height: number): Promise<unknown> =>
    client.waitFor(() => {
      const window = display.activeWindow();
      return window.width === width && window.height === height;
    });
  await hasSize(1280, 800);
  await client.run(room.pageId, `addEventListener('keyup', ({ key }) => (window.released = key))`);
  await client.waitFor(() => {
    display.holdEscape();
    return client.run(room.pageId, 'window.released === "Escape"');
  });
  await hasSize(1280, 800);

  // Like the pages of a class, this one lays its view anew as soon as the window has another size.
  const begin = `const stage = () => ({ name: 'stage', bounding: { x: 0, y: 0, width: innerWidth, height: innerHeight } });
    addEventListener('resize', () => ZI2Dodeve.bvManager.updateBrowserView(stage()));
    ZI2Dodeve.bvManager.createBrowserView(stage()).then(() => {})`;
  await client.run(room.pageId, begin);
  // The page and the client notice the new size at different moments.
  const known = 'ZI2Dodeve.invokeMethod.getContentSize().then(({ data }) => [innerWidth, innerHeight, ...data].join())';
  for (const size of ['1024x600', '1280x800', '1100x720', '1280x800']) {
    const [width, height] = size.split('x').map(Number);
    display.resize(size);
    await expect.poll(() => client.run(room.pageId, known)).toBe([width, height, width, height].join());
    const [{ views }] = await pupil.rooms();
    expect(views.map(({ bounds }) => bounds)).toEqual([{ x: 0, y: 0, width, height }]);
  }
  await client.run(room.pageId, 'ZI2Dodeve.invokeMethod.max()');
  await hasSize(1078, 688);
});
