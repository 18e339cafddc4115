// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { ClassWindow } from '@test/support/classWindow';

/**
 * The module is imported inside the callback because it picks its data source and its whitelist
 * while it loads, so the path and the client's data have to be in place by then. Without ofClient
 * the page runs on the fallback.
 */
async function pageWith(ofClient?: object, path = '/mix-room-live/room') {
  const window = new ClassWindow();
  return { window, ...(await window.page(path, () => import('./index'), { CommonData: ofClient })) };
}

// The getters return 0, then 5, then 6. On the room page 0 is falsy and not kept, 5 is kept, and
// the third read repeats it. The enter page has an empty whitelist, so its third read reaches the
// client and gives 6.
test.each([
  ['/mix-room-live/room', [0, 5, 5]],
  ['/mix-room-live/enter', [0, 5, 6]],
])('on %s values that change read as %j', async (path, expected) => {
  const changing = () => vi.fn().mockReturnValueOnce(0).mockReturnValueOnce(5).mockReturnValue(6);
  const { CommonData } = await pageWith(
    { getLessonId: changing(), getPolicy: changing(), getLiveRoomId: changing() },
    path,
  );
  const thrice = (read: () => unknown) => [read(), read(), read()];
  expect(thrice(() => CommonData.getLessonId())).toEqual(expected);
  expect(thrice(() => CommonData.getPolicy())).toEqual(expected);
  // getLiveRoomId is not on the whitelist, so both pages see the 6.
  expect(thrice(() => CommonData.getLiveRoomId())).toEqual([0, 5, 6]);
});

test('a getter runs when it is read, unless it takes arguments; one that fails gives null', async () => {
  const getVideoUrl = vi.fn(() => 'video');
  const fails = () => expect.fail();
  const { CommonData } = await pageWith({
    getVideoUrl,
    // The declared parameter gives this function a length of 1, so the proxy hands it over as it
    // is and the caller's argument reaches it.
    getPolicy: (kind: string) => kind,
    getAppId: fails,
    getUid: fails,
  });
  // Reading the property without calling it is enough to run the getter.
  void CommonData.getVideoUrl;
  expect(getVideoUrl).toHaveBeenCalledOnce();
  expect((CommonData.getPolicy as (kind: string) => string)('own')).toBe('own');
  // getUid has a reader of its own, which turns to the page storage when the client's getter
  // throws. getAppId has none and gives null.
  localStorage.setItem('mixroomlive_global_user_uid', '7');
  expect([CommonData.getAppId(), CommonData.getUid(), CommonData.getScoreStatus]).toEqual([null, '7', undefined]);
});

test.each([
  [{ ENABLE_NSOCK: true }, 'nsock'],
  [{}, 'websocket'],
  [undefined, 'websocket'],
])('with the switches %j the connection is of the kind %s', async (switches, kind) => {
  // The client's getScSData is called with the chosen kind and echoes it, so the record shows
  // which one was requested.
  const { CommonData } = await pageWith({ getGrayConfig: () => switches, getScSData: (kind: string) => ({ kind }) });
  expect(CommonData.getScSData()).toEqual({ kind, __FECONFIG__: { ENABLE_NSOCK: kind === 'nsock' } });
});

test('a page without the client’s data answers from the page storage and its own record', async () => {
  const { CommonData, CommonDataStorage, StorageKey } = await pageWith();
  expect([CommonData.getUid(), CommonData.getCourseId(), CommonData.isSitRoom43()]).toEqual([null, 0, true]);
  for (const key of Object.values(StorageKey)) CommonDataStorage.setItem(key, 123);
  // The storage holds texts: the uid is returned as the text 123, while the other ids pass through
  // Number.
  expect([CommonData.getUid(), CommonData.getCourseId(), CommonData.getLiveRoomId()]).toEqual(['123', 123, 123]);
  // Clearing removes three keys and leaves the uid, hence the length of 1. The course id still
  // reads 123 because the memo holds it, whereas the live room id is read again and falls to 0.
  CommonDataStorage.exitRoomClear();
  expect([CommonData.getCourseId(), CommonData.getLiveRoomId(), localStorage.length]).toEqual([123, 0, 1]);

  expect(CommonData.getMyData()).toEqual({ studentUid: '123', pullAddress: '123', studentName: '' });
  CommonData.setUserlist([{ studentUid: 1 }, { studentUid: 123, score: 0 }]);
  // Changes are merged by position: the empty first entry leaves user 1 alone and the second sets
  // the score of user 123. That user is found although the uid is a text and studentUid a number.
  CommonData.updateInitDataStatus({ userList: [{}, { score: 9 }] });
  expect(CommonData.getMyData()).toEqual({ studentUid: 123, score: 9 });
});

test('a template replaces the styles whole, an empty one keeps them, and a broken one leaves none', async () => {
  const { CommonData } = await pageWith();
  const interactConf = JSON.stringify({ teach_type: { name: 'kind', valid: 1, value: '{"teachType":1}' } });
  CommonData.setStudentTplConf({ interactConf, styleConf: '' });
  expect([CommonData.getTeachingType(), CommonData.getStyleConfValue('fast_mode')]).toEqual([1, { show_switch: 1 }]);
  // The broken text turns the interaction settings into an empty record, so teach_type is reported
  // as missing. The valid {} replaces the default styles, so fast_mode has no values left.
  CommonData.setStudentTplConf({ interactConf: '{broken', styleConf: '{}' });
  expect(CommonData.getStyleConfValue('fast_mode')).toEqual({});
  expect(CommonData.getInteractConf('teach_type')).toEqual({ name: '字段不存在-teach_type', valid: 0, value: {} });
});

test('the counts tell which reads reached the client; neither they nor the log hold the token', async () => {
  const { window } = await pageWith();
  const { createFallback } = await import('./fallback');
  const { createCommonDataProxy, MEMO_WHITELIST } = await import('./proxy');
  // A proxy of its own starts with empty counts. The first read of getToken reaches the source and
  // the second is answered by the memo, which gives 2 reads, 1 hit and 1 remote read.
  const { proxy, countSort } = createCommonDataProxy(createFallback(), MEMO_WHITELIST);
  proxy.setStreamConf({ appId: 'app', token: 'pssst' });
  expect([proxy.getToken(), proxy.getToken(), proxy.getStreamConf()?.token]).toEqual(['pssst', 'pssst', 'pssst']);
  const { all, memery, remote } = countSort();
  expect([all[0], memery[0], remote[0]]).toEqual([2, 1, 1].map((count) => ({ key: 'getToken', count })));
  expect(JSON.stringify([countSort(), window.lines])).not.toContain('pssst');
});
