// @vitest-environment jsdom
import { runInNewContext } from 'node:vm';
import { describe, expect, test, vi } from 'vitest';
import { ClassWindow, type FakeView } from '@test/support/classWindow';
import type { OverlayParams, OverlayRequest } from './types';

/**
 * Sets up a fake window and the page under test, and gives each test the facade and two helpers.
 * `load` imports the modules dynamically, so this file does not evaluate them before `window.page`
 * calls it. `more` goes on to `page`; some tests use it to put in their own `CommonData`.
 */
async function classPage(more?: object) {
  const window = new ClassWindow();
  const load = async () => ({
    ...(await import('./facade')),
    ...(await import('./hub')),
    ...(await import('./skins')),
  });
  const page = await window.page('/mix-room-live/room', load, more);
  /** The overlay view that this call leaves, the newest one. */
  const opened = async (call: Promise<unknown>): Promise<FakeView> => (
    await call,
    await window.pass(),
    window.overlays().at(-1)!
  );
  // The event carries the view's id as its sender, which the hub compares with the ids of its open
  // containers. Without `data` there is no type, so the hub treats the report as one from a
  // transient overlay. The comma makes the result the promise of `pass`, so awaiting a report also
  // awaits its effects.
  const report = (view: FakeView, event: string, data?: object) => (window.emit(event, data, view.id), window.pass());
  return { ...page, window, facade: page.commonUIFacade, opened, report };
}

/** The arguments with which the view's last script calls its page. */
function injected({ scripts }: FakeView): [name: string, kind: string, params: OverlayParams] {
  // The script sees only a `window` with this one function. If it never calls it, there is no
  // first call to parse and the test fails here.
  const UIInject = vi.fn();
  runInNewContext(scripts.at(-1)!, { window: { UIInject } });
  // The arguments were made in another context, with that context's prototypes. The round trip
  // through JSON turns them into plain objects of this one, and drops members that are undefined.
  return JSON.parse(JSON.stringify(UIInject.mock.calls[0])) as ReturnType<typeof injected>;
}

const bounding = { x: 0, y: 0, width: 10, height: 10 };
/**
 * `params` is a new object for each request, because `open` writes `componentName` into it and a
 * shared one would carry the name to the next request.
 */
const request = (name: string, more?: Partial<OverlayRequest>): OverlayRequest => ({
  name,
  params: {},
  bounding,
  ...more,
});

describe('transient overlays', () => {
  test('a report counts for the view that sent it, and a dialog stays until its opener is done', async () => {
    const { window, facade, opened, report } = await classPage();
    const onClick = vi.fn<(done: () => void) => void>();
    // Quotes, a closing script tag and U+2028 could each end or break a script that holds the name
    // as text, so the name has to come out of `injected` unchanged.
    const name = `it's "quoted"');</script>\u2028`;
    // With `useZI2Dodeve: false` the dialog becomes an overlay. The last test leaves it out and
    // gets the client's own dialog.
    const dialog = await opened(facade.dialog({ useZI2Dodeve: false, name, confirmBtn: { onClick } }));
    const skill = await opened(facade.bigSkill());
    expect(injected(dialog).slice(0, 2)).toEqual([name, 'Dialog']);
    await report(skill, 'onConfirmClick');
    await report(dialog, 'onConfirmClick');
    // One click, although two reports were sent: the one from the skill's view did not reach the
    // dialog. Both views are still open, as a confirmation closes nothing by itself.
    expect([onClick.mock.calls.length, window.overlays().length]).toEqual([1, 2]);
    onClick.mock.calls[0][0]();
    expect(window.overlays()).toEqual([skill]);
    await report(skill, 'onCloseClick', { type: 'BigSkill' });
    expect(window.overlays()).toEqual([]);
  });

  test('the result gets the lesson’s data, and its view goes even when the opener’s function fails', async () => {
    const { window, facade, opened, report } = await classPage();
    localStorage.setItem('mixroomlive_current_live_room_id', '12');
    // `expect.fail` throws, so this stands for an opener whose function breaks while the overlay
    // is closing.
    const resultFeedbackFinish = vi.fn(() => expect.fail());
    const view = await opened(facade.resultFeedback({ resultFeedbackFinish }));
    expect(injected(view)[2]).toMatchObject({
      appConfig: { label: [] },
      primarySkinKey: '12',
      hasThemePath: '',
      skin: { rightLot: '' },
    });
    await report(view, 'onCloseClick', { type: 'ResultFeedback' });
    expect([resultFeedbackFinish.mock.calls.length, window.overlays()]).toEqual([1, []]);
  });

  test('a photo without a callback goes over the bus; a lost camera view gives the camera back', async () => {
    const { window, facade, opened, report, skinStore } = await classPage({
      CommonData: new Proxy(
        { getPreloadingData: { skinsDownloadType: 1 }, getThemePathById: '/theme' },
        { get: (all, name) => () => Reflect.get(all, name) as unknown },
      ),
    });
    skinStore[11].config = { basePhoto: { cameraImage: 'frame' } };
    const view = await opened(facade.cameraUpload({}));
    expect(injected(view)[2].skin).toEqual({ cameraImage: 'file:///theme/frame.png' });
    await report(view, 'onConfirmClick', { pid: 'p1' });
    expect([window.heard('OnReturnData'), window.overlays()]).toEqual([
      [{ data: { pid: 'p1' }, actionName: 'liveCameraUpload' }],
      [],
    ]);
    // The inner call opens a second camera overlay before the event is sent, and its view is then
    // reported as lost.
    window.emit('overlayViewLost', { id: (await opened(facade.cameraUpload({}))).id });
    await window.pass();
    // Exactly one message: the first overlay was closed after its own report, and the hub does not
    // give the camera back in that case. Only the lost view leads to it.
    expect(window.heard('listenToVuexChange')).toEqual([{ key: 'setOpenMyCamera', data: false }]);
  });

  test('a name that is taken is tried six times, and then its view is taken over', async () => {
    const { window, facade, opened } = await classPage();
    // The type 'UIBV' marks a view that may be taken over. The next test adds one without it, and
    // that view must be left alone.
    const old = window.addView({ name: 'leave', type: 'UIBV' });
    expect(await opened(facade.dialog({ useZI2Dodeve: false, name: 'leave' }))).toBe(old);
    expect(window.bvManager.createBrowserView).toHaveBeenCalledTimes(6);
    expect(injected(old)[2]).toMatchObject({ __reset: true, componentName: 'leave' });
  });

  test('a view of the class is neither taken over nor destroyed for its name', async () => {
    const { window, facade, opened } = await classPage();
    const chat = window.addView({ name: 'chat' });
    await opened(facade.dialog({ useZI2Dodeve: false, name: 'chat' }));
    // Had the dialog's container taken the chat's id, closing the overlays would now destroy the
    // chat.
    facade.commonUIHub.destroyAllUI();
    await window.pass();
    expect([window.views.has(chat.id), chat.scripts]).toEqual([true, []]);
  });

  test('of two dialogs of one name the shown one gets the answer, and goes when its opener fails later', async () => {
    const { window, facade, opened, report } = await classPage();
    const clicks = [vi.fn(), vi.fn(async () => expect.fail())];
    // Both dialogs end up in one view, so two open containers have the same id. For dialogs,
    // `route` hands the report only to the newest of them, hence the counts 0 and 1.
    for (const onClick of clicks)
      await opened(facade.dialog({ useZI2Dodeve: false, name: 'leave', confirmBtn: { onClick } }));
    await report(window.overlays()[0], 'onConfirmClick');
    expect([clicks.map(({ mock }) => mock.calls.length), window.overlays()]).toEqual([[0, 1], []]);
  });

  test('praises come one after another; of a great heap some are shown, the pupil’s own in any case', async () => {
    const { window, facade, report } = await classPage();
    const show = (to: string, more = {}) => void facade.singlePraise({ isSelf: false, to, ...more });
    const seen: unknown[] = [];
    // Plays the overlay page: notes the praise on show, reports its close so that the next can
    // come, and ends when a pass leaves no overlay. More than one at a time fails the test.
    async function watch(): Promise<void> {
      for (await window.pass(); window.overlays().length > 0; await window.pass()) {
        expect(window.overlays()).toHaveLength(1);
        const { to, showMs } = injected(window.overlays()[0])[2];
        seen.push([to, showMs]);
        await report(window.overlays()[0], 'onCloseClick', { type: 'SinglePraise' });
      }
    }
    ['a', 'b', 'c'].forEach((to) => show(to));
    await watch();
    // `splice(0)` also empties `seen`, so the second half starts afresh. Only 'b', which has
    // another praise waiting behind it, gets a time of 3000.
    expect(seen.splice(0)).toEqual([
      ['a', undefined],
      ['b', 3000],
      ['c', undefined],
    ]);

    for (let pupil = 0; pupil < 40; pupil++) show(`${pupil}`, pupil === 5 && { isSelf: true });
    await watch();
    // Of 40 praises nine are shown: the first, the pupil's own (5) and the last seven (33 to 39),
    // still in the order in which they were asked for.
    expect(seen.map((praise) => (praise as string[])[0]).join()).toBe('0,5,33,34,35,36,37,38,39');
  });

  test('a praise that is taken away does not hold up the next for ever, and none waits when the class ends', async () => {
    const { window, facade, opened } = await classPage();
    facade.createCommonUiBv();
    const first = await opened(facade.singlePraise());
    const second = facade.singlePraise();
    // The view goes without a close report, so the second praise cannot rely on one to get its
    // turn.
    window.destroy(first.id);
    await window.pass(15_000);
    expect((await opened(second)).id).toBeGreaterThan(first.id);
    const third = facade.singlePraise();
    window.emit('closeAllUiBv');
    // The promise of a praise that is still waiting must settle when the overlays are closed, or
    // this line would hang.
    await third;
    await window.pass(60_000);
    expect(window.overlays()).toEqual([]);
  });

  test('closing all overlays gives the camera back', async () => {
    const { window, facade, opened } = await classPage();
    await opened(facade.cameraUpload({}));
    facade.commonUIHub.destroyAllUI();
    expect(window.heard('listenToVuexChange')).toEqual([{ key: 'setOpenMyCamera', data: false }]);
  });

  // The last case holds a BigInt, on which `JSON.stringify` throws. `open` must still resolve in
  // each case, since a rejection would fail the test before the check.
  test.each<[string, Partial<OverlayRequest>]>([
    ['a fraction in its place', { bounding: { ...bounding, width: 10.5 } }],
    ['no page to load', { url: '' }],
    ['data that is no JSON', { params: { big: 1n } }],
  ])('a request with %s leaves no view', async (_, more) => {
    const { window, facade, opened } = await classPage();
    window.invokeMethod.executeMethod.mockResolvedValue(null);
    expect(
      await opened(facade.commonUIHub.open('BigSkill', request('skill', { url: '/page', ...more }))),
    ).toBeUndefined();
  });

  test('the screenshot flies from where the course-ware is now, or from the whole window', async () => {
    const { facade, opened } = await classPage();
    vi.spyOn(Math, 'random').mockReturnValueOnce(0.1).mockReturnValueOnce(0.2).mockReturnValueOnce(0.3);
    const from = async () => injected(await opened(facade.screenShotAnimation('x')))[2].screenBounding;
    expect(await from()).toEqual({ x: 0, y: 0, width: 1280, height: 720 });
    const block = Object.assign(document.body.appendChild(document.createElement('div')), { id: 'courseware-block' });
    // Two widths show that the place is measured at each call. For 100, the left edge 1.5 and top
    // 2.5 are rounded down to 1 and 2, and the width 99.5 up to 100.
    for (const width of [100, 200]) {
      block.getBoundingClientRect = () => new DOMRect(1.5, 2.5, width - 0.5, 50);
      expect(await from()).toEqual({ x: 1, y: 2, width, height: 50 });
    }
  });
});

describe('resident overlays', () => {
  // The window is 720 high, so the board's top is 720 * 0.24 = 172.8, rounded to 173.
  test('the energy board’s view is shrunk, used again, and made anew when it has vanished', async () => {
    const { window, facade, opened, report } = await classPage();
    const view = await opened(facade.energyShow({}));
    expect(view).toMatchObject({
      name: 'COMMON_UI_RESIDENT_SINGLE_EnergyShow',
      bounding: { x: 0, y: 173, width: 230, height: 300 },
    });
    await report(view, 'onCloseClick', { type: 'EnergyShow' });
    expect([view.isShrunk, window.heard('commonUIClose')]).toEqual([true, [{ name: view.name, all: true }]]);
    expect(await opened(facade.energyShow({ round: 2 }))).toBe(view);
    expect([view.isShrunk, injected(view)[2].round]).toEqual([false, 2]);
    // The hub still keeps its container, but the status check finds no view behind it, so `open`
    // makes a new one with a higher id.
    window.destroy(view.id);
    expect((await opened(facade.energyShow({}))).id).toBeGreaterThan(view.id);
  });

  test('a board that has outlived its opener shows the last of two requests, at its place in the window as it is now', async () => {
    const { window, facade, opened } = await classPage();
    const view = window.addView({ name: 'COMMON_UI_RESIDENT_SINGLE_EnergyShow', type: 'UIBV' });
    await opened(Promise.all([1, 2].map((round) => facade.energyShow({ round }))));
    expect(injected(view)[2].round).toBe(2);
    window.invokeMethod.getContentSize.mockResolvedValue({ data: [1920, 1000] });
    // The height is now 1000, so the top moves to 1000 * 0.24 = 240, although the view itself is
    // reused.
    expect((await opened(facade.energyShow({}))).bounding?.y).toBe(240);
  });

  // 'Toast' is listed twice on purpose: its first entry counts, so it shares the view with
  // 'Dialog', and the second is logged as an error. As `ResidentMultiple` is not empty, `getUIUrl`
  // does not ask for a local page.
  const lists = { ResidentMultiple: ['Dialog', 'Toast'], ResidentSingle: [], TransientSingle: ['Toast'] } as const;
  const remote = {
    CommonData: new Proxy({}, { get: () => () => ({ pageConfig: { commonUi: 'https://school/ui' } }) }),
  };

  test('the shared view comes from the school, and shrinks with its last component', async () => {
    const { window, CommonUIHub, opened, report } = await classPage(remote);
    // The test makes its own hub, to pass other lists than the default. `_start` is needed here
    // because a report has to reach it.
    const hub = new CommonUIHub(lists)._start();
    expect(window.lines.filter((line) => line.includes('Toast 已存在'))).toHaveLength(1);
    const container = await hub.open('Dialog', request('ask'));
    const view = await opened(hub.open('Toast', request('tell')));
    expect([window.overlays().length, view.url, injected(view)[1]]).toEqual([1, 'https://school/ui', 'Toast']);
    // Only the toast is marked as closed. The dialog is still open in the same view, so the view
    // must not shrink yet.
    await report(view, 'onCloseClick', { type: 'Toast', componentName: 'tell' });
    expect(view.isShrunk).toBe(false);
    await container.destroy('ask');
    expect(view.isShrunk).toBe(true);
    expect(window.heard('commonUIClose')[0]).toEqual({ name: view.name, componentName: 'ask' });
  });

  test('a shared view that cannot be made ends the class, once', async () => {
    const { window, CommonUIHub, opened } = await classPage(remote);
    window.bvManager.createBrowserView.mockResolvedValue({ errNo: 1 });
    await opened(new CommonUIHub(lists).open('Dialog', request('ask')));
    expect(window.bvManager.createBrowserView).toHaveBeenCalledTimes(6);
    expect(window.heard('classRoomBeforeDestroy')).toHaveLength(1);
  });
});

test('toasts and dialogs are the client’s own, for frames too; a dialog that fails there becomes an overlay', async () => {
  const { window, facade, opened } = await classPage();
  facade.createCommonUiBv();
  // A toast with `isProxy` does not reach the client during the call itself, but only after a
  // pass, and then once.
  facade.toast({ msg: 'from a frame', isProxy: true });
  expect(window.clientUI.toast).not.toHaveBeenCalled();
  expect(await opened(facade.dialog({ msg: 'own' }))).toBeUndefined();
  expect(window.clientUI.toast).toHaveBeenCalledOnce();
  expect(window.clientUI.dialog).toHaveBeenCalledWith({ title: '提示', msg: 'own' });
  // The client's dialog now throws, so the same kind of call leaves an overlay, with a name made
  // of 'dialog_' and one to four digits.
  window.clientUI.dialog.mockImplementation(() => expect.fail());
  expect((await opened(facade.dialog({}))).name).toMatch(/^dialog_\d{1,4}$/);
  window.emit('closeAllUiBv');
  await window.pass();
  expect(window.overlays()).toEqual([]);
});
