/*
 * Creates the views A and B in the room's window and takes them through order, visibility, styles,
 * scripts and removal, then turns to the window itself, screenshots, toasts and dialogs. The rows
 * depend on their order: ids and keys are read from the answers of earlier rows, and a view must
 * still exist when a later row names it. Where a reply proves too little, a script run inside view
 * A or the list of visible views shows the effect.
 */
import { expect } from 'vitest';
import { aNumber, type Around, aText, raw, fails, having, matching, nothing, ok, type Rows } from './rows';

const A = { name: 'A' };
/**
 * EV2UpdateBrowserView sets this place and EV2GetBrowserViewInfo must return it, so the first has
 * to stay ahead of the second.
 */
const place = { x: 1, y: 2, width: 30, height: 40 };
/**
 * The id is given out at run time, so only its type is checked. Lists call it "id", while the
 * answers about a single view call it "bvId".
 */
const viewA = having({ ...A, id: aNumber });

/**
 * Works only after EV2CreateBrowserView has been answered; before that there is no data to read
 * and it throws.
 */
const idOfA = ({ answers }: Around): number => (answers.EV2CreateBrowserView as { data: { bvId: number } }).data.bvId;
/**
 * Runs the code in view A until its result is strictly equal, so the type counts as well: an
 * opacity is the text "0.5", while window.told must be the number 7.
 */
const inA = (code: string, value: unknown) => (around: Around) =>
  around.client.waitFor(async () => (await around.client.run(idOfA(around), code)) === value);
/** The ids of the visible views, the lowest first. */
const inSight = async ({ client, window }: Around): Promise<number[]> =>
  (await client.windows()).find(({ id }) => id === window)!.views.map((view) => view.pageId);
/**
 * Looks once and does not wait, so the change has to be complete when the answer arrives.
 */
const isAInSight = (isThere: boolean) => async (around: Around) =>
  expect((await inSight(around)).includes(idOfA(around))).toBe(isThere);
/**
 * Has to be called while the argument is being made, not while the table is built, because the
 * answers do not exist until the earlier rows have run.
 */
const answerOf = ({ answers }: Around, name: keyof Rows): unknown => answers[name];

/**
 * The order of the views can be traced through the rows: A is put on top and reported as the top,
 * then put at the bottom and reported there, which leaves B as the top for EV2JudgeTopBrowserView
 * and A first in the list. Likewise A is hidden, shown at its default size, and out of sight again
 * at its mini size. EV2ExecuteJavaScript plants the CALLBACK_NATIVE function that stores what
 * EV2CallbackNative sends, so the 7 ends up in window.told.
 */
export const viewRows = {
  EV2CreateBrowserView: {
    send: ({ school }: Around) => ({ ...A, url: school.url('course', '/room') }),
    gets: ok({ data: having({ ...A, bvId: aNumber }) }),
    wrong: 'refused',
    // B is added here because the later rows about order and names need a second view.
    shows: (around) => Promise.all([inA('ZI2Dodeve.__browserViewName__', 'A')(around), around.view({ name: 'B' })]),
  },
  EV2RegEnterRoomFlowConfig: { send: ['init', 'next'], gets: nothing, wrong: 'same' },
  EV2RegEnterRoomPageConfig: {
    send: ({ school }: Around) => ({ next: school.url('course', '/room?next') }),
    gets: nothing,
    wrong: 'same',
  },
  EV2PageSwitch: {
    fromView: 'A',
    send: { from: 'init' },
    gets: nothing,
    wrong: 'refused',
    // The earlier rows registered "next" as the step after "init" and gave it the address with
    // "?next", so switching from "init" must lead there.
    shows: async ({ run }) => expect(await run('location.search')).toMatch(/^\?next/),
  },
  EV2UpdateBrowserView: {
    send: { ...A, bounding: place },
    gets: ok({ data: { ...A, bvId: aNumber } }),
    wrong: 'refused',
  },
  EV2GetBrowserViewInfo: { send: A, gets: ok({ data: having({ bounding: place }) }), wrong: 'refused' },
  EV2SetTopBrowserView: { send: { options: A }, gets: ok(), wrong: 'refused' },
  EV2GetTopBrowserView: { gets: ok({ data: viewA }), wrong: 'same' },
  EV2SetBottomBrowserView: { send: { options: 'A' }, gets: ok(), wrong: 'refused' },
  EV2GetBottomBrowserView: { gets: ok({ data: viewA }), wrong: 'same' },
  EV2JudgeTopBrowserView: { send: [A, { name: 'B' }], gets: ok({ topName: 'B' }), wrong: 'refused' },
  EV2GetBrowserViews: { gets: ok({ data: [viewA, having({ name: 'B' })] }), wrong: 'same' },
  EV2GetBrowserViewIdNameMap: {
    gets: ok({
      data: [
        [aNumber, 'A'],
        [aNumber, 'B'],
      ],
    }),
    wrong: 'same',
  },
  EV2HasBrowserView: { send: A, gets: raw(true), wrong: 'refused' },
  EV2SetBrowserViewStatus: { send: { ...A, status: 'hide' }, gets: ok(), wrong: 'refused', shows: isAInSight(false) },
  EV2SetDefaultSizeBrowserView: { send: A, gets: ok(), wrong: 'refused', shows: isAInSight(true) },
  EV2SetMiniSizeBrowserView: { send: A, gets: ok(), wrong: 'refused', shows: isAInSight(false) },
  EV2InsertCssToBrowserView: {
    send: { ...A, cssCode: 'body { opacity: 0.5 }' },
    gets: ok({ insertedKey: aText }),
    wrong: 'refused',
    shows: inA('getComputedStyle(document.body).opacity', '0.5'),
  },
  EV2RemoveBrowserViewInsertedCss: {
    // The key exists only in the answer of the insertion. The opacity going back from 0.5 to 1
    // shows that this very style was removed.
    send: (around: Around) => ({
      ...A,
      key: (answerOf(around, 'EV2InsertCssToBrowserView') as { insertedKey: string }).insertedKey,
    }),
    gets: ok(),
    wrong: 'refused',
    shows: inA('getComputedStyle(document.body).opacity', '1'),
  },
  EV2ExecuteJavaScript: {
    send: { ...A, code: 'void (window.CALLBACK_NATIVE = (data) => (window.told = data))' },
    gets: ok(),
    wrong: 'refused',
    shows: inA('String(CALLBACK_NATIVE).includes("told")', true),
  },
  EV2CallbackNative: { send: { ...A, data: 7 }, gets: ok(), wrong: 'refused', shows: inA('window.told', 7) },
  EV2DestroyBrowserView: { send: A, gets: ok(), wrong: 'refused' },
  EV2DestroyAllBrowserView: {
    gets: ok(),
    wrong: 'same',
    // EV2DestroyBrowserView has already removed A, so it is B that has to disappear here.
    shows: async (around) => expect(await inSight(around)).toEqual([]),
  },

  EV2IsMax: { gets: ok({ isMax: true }), wrong: 'same' },
  EV2GetContentSize: { gets: ok({ data: [aNumber, aNumber] }), wrong: 'same' },
  EV2SetBrowserViewResetZoom: { gets: ok(), wrong: 'same', logs: 'BWBV还原页面缩放比例' },
  EV2IsSupportEyepro: { gets: ok({ data: { IsSupport: true, EyeState: true } }), wrong: 'same' },
  EV2EyeproMode: {
    send: { isOpen: true },
    gets: ok(),
    wrong: 'refused',
    // Boolean turns the element, or null, into a plain value that can be handed out of the page.
    shows: ({ client, run }) => client.waitFor(() => run('Boolean(document.getElementById("eyeProtection"))')),
  },
  EV2ScreenShot: {
    send: { containerType: 'browserWindow' },
    gets: raw({
      filePath: matching(/\.jpeg$/),
      bufferData: 'bytes',
      isScreenShotSuccess: 0,
      base64: matching(/^\/9j/),
    }),
    wrong: { send: { containerName: 'A' }, gets: fails(/no such view/) },
  },
  EV2CreateCourseBV: { gets: ok(), wrong: 'same' },

  UICallToastCreate: {
    send: { msg: '你好', duration: 100_000 },
    gets: raw(expect.toSatisfy((id: number) => id > 0)),
    wrong: { send: {}, gets: raw(0) },
  },
  UICallToastDestroy: {
    // The toast must still exist, hence its long duration. An id of 0 means there is none:
    // creating without a message gives 0, and destroying 0 gives false.
    send: (around: Around) => answerOf(around, 'UICallToastCreate'),
    gets: raw(true),
    wrong: { send: 0, gets: raw(false) },
  },
  UICallDialogCreate: {
    send: '{"msg":"你好"}',
    gets: raw(expect.toSatisfy((id: number) => id > 0)),
    wrong: { send: '{', gets: fails(/JSON/) },
  },
  UICallDialogDestroy: {
    // Like the toast, except that a dialog is created from JSON text, so a broken text fails
    // instead of giving 0.
    send: (around: Around) => answerOf(around, 'UICallDialogCreate'),
    gets: raw(true),
    wrong: { send: 0, gets: raw(false) },
  },
} satisfies Rows;
