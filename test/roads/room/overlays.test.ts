import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import type { ViewInfo, WindowInfo } from '@test/support/control';
import { Person } from '@test/support/person';
import { pixel } from '@test/support/pictures';
import { startTrialSchool } from '@test/support/trial/school';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

let school: School;
let room: Room;
beforeAll(async () => {
  school = await startTrialSchool();
  room = await openRoom(school, '<body style="background:#0000ff"><input aria-label="chat">');
});
afterEach(async () => {
  await room.run('window.handles?.splice(0).forEach(({ close }) => close())');
  await room.run('ZI2Dodeve.bvManager.destroyAllBrowserView()');
  await allGone();
});
afterAll(() => school.close());

const roomWindow = async (): Promise<WindowInfo> => (await room.client.windows()).find(({ id }) => id === room.window)!;
const overlays = async (): Promise<ViewInfo[]> =>
  (await roomWindow()).views.filter(({ url }) => url.includes('/clientUI/'));
const allGone = (): Promise<void> => expect.poll(overlays).toEqual([]);
const clicksInto = (page: number): Promise<void> =>
  new Person(room.client, page).clicksAtOnce({ role: 'textbox', name: 'chat' });

/** Opens an overlay, and returns it when its opener knows of it. */
async function show(call: string, from = room.page): Promise<ViewInfo & { person: Person }> {
  const { client } = room;
  const before = (await overlays()).map(({ pageId }) => pageId);
  await client.run(from, `void (window.handles ??= []).push(ZI2Dodeve.clientUI.${call})`);
  const view = await client.waitFor(async () => (await overlays()).find(({ pageId }) => !before.includes(pageId)));
  await client.waitFor(() =>
    client.run(view.pageId, `Boolean(document.querySelector('.box, body:not([hidden]) .toast'))`),
  );
  await client.run(from, 'ZI2Dodeve.invokeMethod.isMax()');
  return { ...view, person: new Person(client, view.pageId) };
}

test('a dialog stays above the views, and its opener decides what a click does', async () => {
  const { client, run } = room;
  const [width, height] = (await run('[innerWidth, innerHeight]')) as number[];
  const bounding = { x: 0, y: 0, width, height };
  const opener = await room.view({ name: 'opener', bounding });
  const confirmBtn = `{ text: '确定', onClick: (close) => (window.clicks = (window.clicks ?? 0) + 1) === 2 && close() }`;
  const dialog = await show(`dialog({ msg: '离开教室？', mask: false, confirmBtn: ${confirmBtn} })`, opener);
  const [x, y] = [Math.round(width / 2) - 198, Math.round(height / 2) - 120];
  expect(dialog.bounds).toEqual({ x, y, width: 395, height: 240 });

  await room.view({ name: 'later', bounding, type: 'UIBV' });
  await run('ZI2Dodeve.bvManager.setTopBrowserView("opener")');
  expect((await roomWindow()).views.at(-1)?.pageId).toBe(dialog.pageId);
  const cornerAndBox = async (): Promise<string[]> => {
    const picture = await client.picture(room.window);
    return [pixel(picture, x + 2, y + 2), pixel(picture, x + 45, y + 120)];
  };
  await expect.poll(cornerAndBox).toEqual(['#0000ff', '#ffffff']);

  await dialog.person.clicks('确定');
  await client.waitFor(() => client.run(opener, 'window.clicks === 1'));
  expect(await overlays()).toHaveLength(1);
  await dialog.person.clicks('确定');
  await allGone();

  // A click on the next dialog is not reported for the one that was closed.
  const next = await show(
    `dialog({ type: 2, msg: '下课了', rightCloseBtn: true, confirmBtn: { text: '好' } })`,
    opener,
  );
  expect(next.bounds).toEqual(bounding);
  await next.person.clicks('好');
  await allGone();
  expect(await client.run(opener, 'clicks')).toBe(2);

  // Tab goes round within the dialog, and Escape presses its cross.
  const { pageId } = await show(`dialog({ type: 2, rightCloseBtn: true, closeBtn: { text: '不' } })`, opener);
  await client.waitFor(() => client.run(pageId, 'document.hasFocus()'));
  const inFocus: unknown[] = [];
  for (let times = 0; times < 3; times++) {
    await client.press(pageId, 'Tab');
    inFocus.push(await client.run(pageId, 'document.hasFocus() && document.activeElement.className'));
  }
  expect(inFocus).toEqual(['cross', 'close', 'cross']);
  await client.press(pageId, 'Escape');
  await allGone();
});

test('the two dialog pages order their buttons differently, and show markup that runs and covers nothing', async () => {
  const { client } = room;
  const msg = `<b style="position: fixed; inset: -1000px; z-index: 9">粗</b><img src="data:," onerror="window.ran = 1"><script>window.ran = 1</script>
    <a href="https://elsewhere.test/">link</a><iframe></iframe><form><input></form>`;
  const request = { title: '<i>提示</i>', msg, confirmBtn: { text: '是' }, closeBtn: { text: '否' } };
  const look = `({
    tags: [...document.querySelectorAll('.title *, .content *')].map((one) => one.localName + one.getAttributeNames()),
    buttons: [...document.querySelectorAll('button')].map((one) => [one.innerText, one.offsetLeft, one.offsetWidth]),
    covered: [...document.querySelectorAll('button')].filter((one) => {
      const { x, y, width, height } = one.getBoundingClientRect();
      return !one.contains(document.elementFromPoint(x + width / 2, y + height / 2));
    }).length,
    confirm: getComputedStyle(document.querySelector('.confirm')).backgroundColor,
    mask: getComputedStyle(document.body).backgroundColor,
    globals: ['ran', 'ZI2Dodeve', 'UIChannel'].filter((name) => name in window),
  })`;
  const seen = async (more: object): Promise<unknown> =>
    client.run((await show(`dialog(${JSON.stringify({ ...request, ...more })})`)).pageId, look);

  expect(await seen({})).toMatchObject({
    tags: ['i', 'bstyle', 'imgsrc', 'a'],
    covered: 0,
    mask: 'rgba(0, 0, 0, 0.2)',
    buttons: [
      ['是', 49, 106],
      ['否', 180, 106],
    ],
    globals: ['UIChannel'],
  });
  expect(await seen({ skin: { positiveBtnColor: '#ff0000' } })).toMatchObject({
    buttons: [
      ['否', 49, 106],
      ['是', 180, 106],
    ],
    confirm: 'rgb(255, 0, 0)',
  });
  expect(await seen({ closeBtn: null })).toMatchObject({ buttons: [['是', 88, 160]] });
});

test('a dialog is removed if its opener has gone and nobody else could close it', async () => {
  const { client } = room;
  const opener = await room.view({ name: 'opener' });
  await client.do('crash', { page: (await show('dialog({ msg: "a" })', opener)).pageId });
  await allGone();
  await show('dialog({ msg: "b" })', opener);
  await client.run(opener, 'void setTimeout(() => location.reload())');
  await allGone();
});

test('a dialog is not hidden behind a page in full screen', async () => {
  const { client, run } = room;
  const [width, height] = (await run('[innerWidth, innerHeight]')) as number[];
  // Only a page that has the keyboard gets the full screen.
  await clicksInto(room.page);
  await run('document.documentElement.requestFullscreen()');
  await client.waitFor(() => run('document.fullscreenElement !== null'));
  await show('dialog({ msg: "还在吗？" })');
  await expect.poll(overlays).toMatchObject([{ bounds: { width, height } }]);
  const inBox = async (): Promise<string> => pixel(await client.picture(room.window), width / 2 - 150, height / 2);
  await expect.poll(inBox).toBe('#ffffff');
});

test('a question is not hidden behind a game in full screen', async () => {
  const { client, view } = room;
  const bounding = { x: 0, y: 0, width: 300, height: 300 };
  const game = await view({ name: 'game', bounding });
  const isFull = (): Promise<unknown> => client.run(game, 'document.fullscreenElement !== null');
  await client.click(room.window, 100, 100);
  await client.run(game, 'document.documentElement.requestFullscreen()');
  await client.waitFor(isFull);
  await view({ name: 'question', bounding });
  await expect.poll(isFull).toBe(false);
});

test('a toast ends when the next one comes, when its opener closes it, or when its time is over', async () => {
  const { client } = room;
  const first = await show('toast({ msg: "第一个", duration: 100000 })');
  await first.person.sees('第一个');
  const second = await show('toast({ loading: true, duration: 100000 })');
  expect(await overlays()).toMatchObject([{ pageId: second.pageId, bounds: { width: 120, height: 126 } }]);
  await room.run('handles[1].close()');
  await allGone();

  // Each of these toasts replaces one that is still loading.
  client.output = '';
  await room.run('for (const msg of "abcde") ZI2Dodeve.clientUI.toast({ msg, duration: 300 })');
  await expect.poll(() => client.output.match(/ui destroy TOAST/g)).toHaveLength(5);
});

test('a text field gets the keys back when an overlay was closed or hidden', async () => {
  const { client, run } = room;
  const bounding = { x: 0, y: 0, width: 300, height: 100 };
  const chat = await room.view({ name: 'chat', bounding });
  const hasKeys = (page: number) => client.waitFor(() => client.run(page, 'document.hasFocus()'));
  await clicksInto(chat);
  await hasKeys(chat);

  const dialog = await show('dialog({ msg: "还在吗？" })');
  await hasKeys(dialog.pageId);
  await run('handles[0].close()');
  await hasKeys(chat);

  const ways = {
    hidden: 'setBrowserViewStatus({ name: "help", status: "hide" })',
    gone: 'destroyBrowserView({ name: "help" })',
  };
  const help = await room.view({ name: 'help', bounding, type: 'UIBV' });
  for (const way of Object.values(ways)) {
    await run('ZI2Dodeve.bvManager.setBrowserViewStatus({ name: "help", status: "show" })');
    await clicksInto(help);
    await hasKeys(help);
    await run(`ZI2Dodeve.bvManager.${way}`);
    await hasKeys(chat);
  }
});
