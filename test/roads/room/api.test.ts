/*
 * Starts a trial school and one room, then checks what pages can do through the ZI2Dodeve object:
 * which members it has in each kind of window and view, how views are created, stacked and
 * queried, and how pages store data, read files and ask the school. The tests share the school,
 * the room and its data folder, so their order counts. The first removes the views it made,
 * because the second looks at the picture of the same window. The last kills the shared client and
 * opens another room on the same folder to see whether stored data is still there.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { School } from '@school/server';
import { clientPath } from '@test/support/clientSystem';
import { pixel } from '@test/support/pictures';
import { testFolder } from '@test/support/tracks';
import { startTrialSchool } from '@test/support/trial/school';
import { openRoom, type Room } from './openRoom';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

/** Each page has the colour in its address. */
const body = `<body><script>
  document.documentElement.style.background = new URLSearchParams(location.search).get('colour') ?? '#ffffff';
</script>`;

let school: School;
/**
 * The last test kills this room's client, so a test that needs the room has to come before it.
 */
let room: Room;
let dataDir: string;
beforeAll(async () => {
  school = await startTrialSchool();
  dataDir = await testFolder();
  room = await openRoom(school, body, { dataDir });
});
afterAll(() => school.close());

/**
 * All kinds below except offlineBwPreload start with these members. The order counts, because the
 * test compares the list with Object.keys position by position.
 */
const base = [
  ...[
    'currentWindow',
    'currentWebContents',
    'invokeMethod',
    'bvManager',
    'clientUI',
    'system',
    'MediaDevices',
    'AILib',
  ],
  ...['PC_STAGE_ENUM', 'monitor', '__containerId__', '__browserWindowId__', '__containerType__', '__apiVersion__'],
];
const ofViews = ['__container__', '__browserViewName__', 'invokeEmitOn'];
/**
 * Pages must find both spellings, so correcting the first one would make the test fail.
 */
const http = ['httpRequst', 'httpRequest'];

/**
 * The keys have to be the same as those of pages in the first test, which looks up each page's
 * expectation here. The order of members matters, that of globals does not.
 */
const kinds: Record<string, { members: string[]; globals: string[] }> = {
  bw: {
    members: [
      ...[...base, 'localData', 'KRVPLAYER', '__container__', 'invokeEmitOn'],
      ...['signalPlayer', 'signalManager', 'containerManager', 'CommonData'],
    ],
    globals: http,
  },
  bwSanlive: {
    members: [...base, 'localData', '__container__', 'invokeEmitOn', 'CommonData'],
    globals: ['KCefClient', ...http],
  },
  offlineBwPreload: {
    members: ['extInfo', 'KRVPLAYER', 'system', 'monitor', 'invokeMethod', '__container__'],
    globals: [],
  },
  bv: {
    members: [
      ...[...base, 'localData', 'KRVPLAYER', ...ofViews],
      ...['signalPlayer', 'signalManager', 'aiSignalPlayer', 'containerManager', 'CommonData', ...http],
    ],
    globals: http,
  },
  parentbv: {
    members: [
      ...base,
      'KRVPLAYER',
      ...ofViews,
      'signalPlayer',
      'signalManager',
      'containerManager',
      'CommonData',
      ...http,
    ],
    globals: ['KCefClient', ...http, 'h5PluginAction', 'kcef_actions'],
  },
  uibv: { members: [...base, ...ofViews], globals: ['__LOGGER_NAME__'] },
};
/**
 * Each page is asked about the globals of all kinds, so one that turns up in the wrong kind is
 * noticed too.
 */
const globals = [...new Set(Object.values(kinds).flatMap((kind) => kind.globals))];

test('the page API of each kind of window and view has exactly its own members, in order', async () => {
  const { client } = room;
  const lesson = { id: 5, name: 'Fractions' };
  // The keys 9 and 5.1 are the uid and id in the address of the windows opened below. The offline
  // window must find this lesson as its extInfo, with the id 5 replaced by the text 5.1.
  await client.do('store', { set: { OFFLINE_CACHE_DATA: { 9: { '5.1': lesson } } } });
  const opened = async (script: string): Promise<number> =>
    (await client.do('open', { url: school.url('course', '/room?uid=9&id=5.1'), script }, 60_000)).pageId;
  // The entries are awaited from top to bottom, so the view plain exists before nested names it as
  // its parent.
  const pages: Record<string, number> = {
    bw: room.page,
    bwSanlive: await opened('bwSanlive'),
    offlineBwPreload: await opened('offlineBwPreload'),
    bv: await room.view({ name: 'plain' }),
    parentbv: await room.view({ name: 'nested', parentBVName: 'plain', type: 'UIBV' }),
    uibv: await room.view({ name: 'overlay', type: 'UIBV' }),
  };
  for (const [kind, page] of Object.entries(pages)) {
    // The client adds this member later, when a view has loaded.
    const members = await client.run(page, 'Object.keys(ZI2Dodeve).filter((name) => name !== "__sourceType__")');
    const present = await client.run(page, `${JSON.stringify(globals)}.filter((name) => name in window)`);
    // Both sides filter the same list and so agree in order: parentbv declares KCefClient first,
    // but both sides have it after httpRequst and httpRequest.
    expect({ members, globals: present }, kind).toEqual({
      ...kinds[kind],
      globals: globals.filter((name) => kinds[kind].globals.includes(name)),
    });
  }
  expect(await client.run(pages.offlineBwPreload, 'ZI2Dodeve.extInfo')).toMatchObject({ ...lesson, id: '5.1' });
  // A view is its own container, so the container id is its page id, while the window id is that
  // of the room around it.
  expect(await client.run(pages.bv, '[ZI2Dodeve.__containerId__, ZI2Dodeve.__browserWindowId__]')).toEqual([
    pages.bv,
    room.window,
  ]);

  // Frames in a view have no page API; those in the room window have one.
  const frame = `new Promise((done) => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    frame.onload = () => done('ZI2Dodeve' in frame.contentWindow);
    frame.src = location.href;
  })`;
  expect([await client.run(pages.bv, frame), await client.run(pages.bw, frame)]).toEqual([false, true]);

  // Pages can use the first generation of the API, but not change it.
  const use = '[typeof KCefClient.invokeMethod, (KCefClient.close = 1, typeof KCefClient.close), kcef_actions]';
  // The type of close is read after 1 was assigned to it, so the second 'function' shows that the
  // assignment had no effect.
  expect(await client.run(pages.parentbv, use)).toEqual(['function', 'function', { invokeMethod: 1, close: 1 }]);

  // The next test expects exactly three views, and white where none of its own lies, so these must
  // not remain.
  for (const name of ['plain', 'nested', 'overlay']) {
    await room.run(`ZI2Dodeve.bvManager.destroyBrowserView({ name: '${name}' })`);
  }
});

test('a room page can create views, arrange them, and ask about them', async () => {
  const { client, run } = room;
  const ask = (call: string): Promise<unknown> => run(`ZI2Dodeve.bvManager.${call}`);
  // The colour has to be encoded: a bare # would begin the fragment of the address, and the page
  // would read an empty colour.
  const add = (name: string, colour: string, x: number, type?: string): Promise<number> =>
    room.view({
      ...{ name, type, bounding: { x, y: 0, width: 150, height: 100 } },
      url: school.url('course', `/room?colour=${encodeURIComponent(colour)}`),
    });
  const A = await add('A', '#ff0000', 0);
  const U1 = await add('U1', '#00ff00', 50, 'UIBV');
  await add('B', '#0000ff', 100);
  /** Waits until the stripes have these colours from left to right. */
  const expectStripes = (...wanted: string[]): Promise<void> =>
    expect
      .poll(async () => {
        const picture = await client.picture(room.window, { x: 0, y: 0, width: 300, height: 50 });
        // Takes the middle of each stripe of 50 pixels, so the sixth is read at x = 275. The
        // picture is 300 wide, which leaves room for six colours at most.
        return wanted.map((_, index) => pixel(picture, index * 50 + 25, 25));
      })
      .toEqual(wanted);
  const [red, green, blue, white] = ['#ff0000', '#00ff00', '#0000ff', '#ffffff'];
  // A covers 0 to 150, U1 50 to 200 and B 100 to 250. The third stripe lies in all three and is
  // green, so the UIBV view stays above B although B was added later.
  await expectStripes(red, green, green, green, blue, white);

  const again = ask(
    'createBrowserView({ name: "A", url: location.href }).then(({ errNo, errMsg }) => [errNo, String(errMsg)])',
  );
  expect(await again).toEqual([1, 'Error: bv name 重复！']);
  expect(await ask('getTopBrowserView()')).toMatchObject({ errNo: 0, data: { id: U1, name: 'U1', zIndex: 4999 } });
  // There is no view C, and the answer is still the top one of those that exist.
  expect(await ask('judgeTopBrowserView({ name: "A" }, { name: "B" }, { name: "C" })')).toMatchObject({ topName: 'B' });
  // Still three views, so the refused second A has left nothing behind. The entries are looked up
  // by page id.
  expect(await ask(`getBrowserViews().then(({ data }) => [data.size, data.get(${A})])`)).toEqual([3, 'A']);

  await ask('setBrowserViewStatus({ name: "U1", status: "hide" })');
  await ask('setTopBrowserView("A")');
  // A now also covers B's part from 100 to 150, and B shows from 150 to 250, where U1 no longer
  // hides it.
  await expectStripes(red, red, red, blue, blue, white);
  expect(
    await ask('setDefaultSizeBrowserView({ name: "U1", bounding: { x: 250, y: 0, width: 50, height: 100 } })'),
  ).toMatchObject({ errNo: 0 });
  // U1 was hidden until now, so the green sixth stripe shows that setting its default size also
  // brings it back into view.
  await expectStripes(red, red, red, blue, blue, green);
  // This takes U1 out of the picture but does not destroy it: hasBrowserView still finds it below.
  await ask('setMiniSizeBrowserView({ name: "U1" })');
  await expectStripes(red, red, red, blue, blue, white);
  expect([await ask('hasBrowserView({ name: "U1" })'), await ask('hasBrowserView({ name: "C" })')]).toEqual([
    true,
    false,
  ]);

  // No view C was ever created, yet updating it, destroying it or asking for its info gives errNo
  // 0. A caller cannot tell from errNo alone that a view is missing.
  const missing: [call: string, answer: object][] = [
    ['setTopBrowserView({ name: "C" })', { errNo: 1, errMsg: 'false', arg: { bwId: room.window, bvId: room.page } }],
    ['updateBrowserView({ name: "C" })', { errNo: 0, errMsg: '未找到更新的bv', data: {} }],
    ['insertCssToBrowserView({ name: "C", cssCode: "" })', { errNo: 2, errMsg: 'fail' }],
    ['getBrowserViewInfo({ name: "C" })', { errNo: 0, data: null }],
    ['destroyBrowserView({ name: "C" })', { errNo: 0, errMsg: 'success' }],
  ];
  for (const [call, answer] of missing) expect(await ask(call), call).toMatchObject(answer);

  // Inserts a style and a script, and calls the page's function with a text that must not run as code.
  await ask('insertCssToBrowserView({ name: "A", cssCode: "body { opacity: 0.5 }" })');
  await ask('executeJavaScript({ name: "A", code: "window.CALLBACK_NATIVE = (data) => (window.told = data)" })');
  // The quote, the brackets and the backtick would end or change a piece of code into which this
  // text was pasted. It arrives unchanged only if it is passed on as data.
  const tricky = '"); alert(1); ("`${1}';
  await ask(`callbackNative("A", ${JSON.stringify([tricky])})`);
  expect(await client.run(A, '[told, getComputedStyle(document.body).opacity]')).toEqual([[tricky], '0.5']);
  // The timer lets this call return before the reload takes its page away.
  await client.run(A, 'void setTimeout(() => location.reload())');
  // The variable told is gone only once the new page runs, so the name is read after the reload
  // and not from the old page.
  await client.waitFor(() => client.run(A, '!("told" in window) && ZI2Dodeve.__browserViewName__ === "A"'));

  await ask('destroyAllBrowserView()');
  await expectStripes(white, white);
});

test('pages can store data, read files, make requests to the school, and change the window', async () => {
  const { client } = room;
  const call = (method: string, from = room): Promise<unknown> => from.run(`ZI2Dodeve.invokeMethod.${method}`);
  const file = join(dataDir, 'words.txt');
  await writeFile(file, '你好');
  const path = JSON.stringify(clientPath(file));
  expect(await call(`fileReader(${path})`)).toEqual({ content: '你好' });
  // A file that does not exist gives empty content instead of an error.
  expect(await call(`fileReader(${path} + 'x')`)).toEqual({ content: '' });
  expect(await call('executeMethod("getLocalFEResource")')).toMatchObject([
    { sourceType: 9990, path: expect.stringMatching(/common_ui$/) as string, sourceTypeName: 'H5_COMMON_UI_NEW' },
    { sourceType: 9991, path: '', sourceTypeName: 'H5_INTERACTION' },
    { sourceType: 9992, path: '', sourceTypeName: 'CLIENT_STATICS' },
  ]);
  expect(await call('executeMethod("foo")')).toBe(null);

  // Only the school can be asked, because the request contains the pupil's login.
  school.answer('/api/score', ({ body }) => ({ body: JSON.stringify({ errNo: 0, data: body.toString() }) }));
  // The params travel as a form: { a: 1 } becomes the body a=1, which the school sends back as
  // data.
  expect(await call('httpRequst({ url: "/api/score", params: { a: 1 } })')).toEqual({
    ...{ errorTips: '', errNo: 0 },
    data: { errNo: 0, data: 'a=1' },
  });
  const core = (url: string) => call(`core_httpRequest({ url: ${JSON.stringify(url)}, type: 'get' })`);
  expect(await core('/api/score')).toMatchObject({ errCode: 0, data: { errNo: 0 } });
  // If this were simply joined to the school's origin, the part before the @ would be read as a
  // login and the request would go to the host after it.
  const elsewhere = `@${new URL(school.url('elsewhere')).host}/stolen`;
  expect(await core(elsewhere)).toMatchObject({ errCode: -1, data: '' });
  await call(`httpRequst({ url: ${JSON.stringify(elsewhere)} })`);
  // An error in the answer does not prove that nothing was sent, so the school's own list of
  // requests is checked as well.
  expect(school.requests.filter(({ path: asked }) => asked === '/stolen')).toEqual([]);

  const sizes: boolean[] = [];
  // The same call answers false and then true, so its result depends on the state that the call
  // before has left.
  for (let round = 0; round < 2; round++) {
    const { data } = (await call('max()')) as { data: { isFullScreen: boolean } };
    sizes.push(data.isFullScreen);
  }
  expect(sizes).toEqual([false, true]);

  // Without from, the call goes to this file's shared room. After the kill below, the later room
  // has to be passed.
  const store = (type: string, from?: Room): Promise<unknown> =>
    call(`feStorageLocalData({ type: '${type}', name: 'notes', data: [1, '二'] })`, from);
  expect(await store('write')).toMatchObject({ errNo: 0, errMsg: 'success' });
  expect(await store('burn')).toMatchObject({ errNo: 1, errMsg: 'type is error' });
  await client.kill();

  const later = await openRoom(school, body, { dataDir });
  // The record keeps the ids of the window and page that wrote it, not of those that read it, and
  // its type is still write.
  const record = { bwId: room.window, bvId: room.page, type: 'write', name: 'notes', data: [1, '二'] };
  expect(await store('read', later)).toMatchObject({ errNo: 0, data: record });
  await store('delete', later);
  expect(await store('read', later)).not.toHaveProperty('data.name');
});
