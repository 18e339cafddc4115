// The SDKs in pages of the client. The tests check the records that reach the school, and the answers that pages get.
import { beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import type { Answer, Matcher } from '@school/answers';
import { type Client, startClient } from '@test/support/client';
import { openWindow, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { sdkScript } from '@test/support/sdks';

/**
 * All tests of this file share this school, and its list of requests keeps growing. So a check
 * must narrow the list to one load, or reckon with what earlier tests have asked for.
 */
const school = await schoolOfFile();
const script = async (...made: Parameters<typeof sdkScript>) => ({
  body: await sdkScript(...made),
  headers: { 'content-type': 'text/javascript' },
});
school.answer('/tracking.js', await script('tracking/index'));
school.answer('/bridge.js', await script('bridge/index', 'bridge'));

let client: Client;
let page: number;

beforeAll(async () => {
  client = await startClient({ school });
  ({ pageId: page } = await openWindow(client, school.url('www', '/help')));
});

/**
 * A promise that the code yields is awaited, and its value is the result.
 */
const run = (code: string): Promise<unknown> => client.run(page, code);
/**
 * The answer holds until the end of the test. `school.answer` returns the function that withdraws
 * it.
 */
const during = (matcher: Matcher, answer: Answer): void => onTestFinished(school.answer(matcher, answer));

let loads = 0;

/** Loads "/program" with this content. A field in the records distinguishes this load from earlier ones. */
async function load(body: string, query = ''): Promise<void> {
  // The count rises here, so the lines below already use the new number. The script stands after
  // the body, so `loaded` is only set once the plain scripts before it have run.
  const stop = school.answer('/program', { body: `<!doctype html><body>${body}<script>loaded = ${++loads}</script>` });
  // The timeout lets this call return before the page in which it runs goes away.
  await run(`void setTimeout(() => location.assign('/program?load=${loads}${query}'))`);
  // The page before has a smaller number or none, so it cannot pass for the new one.
  await client.waitFor(() => run(`window.loaded === ${loads}`));
  stop();
}

/**
 * A page with a banner, an entrance with a button, a button outside it, and a paragraph 3000
 * pixels further down. `before` runs ahead of the SDK. `config` comes last in its object, so it
 * can override a setting such as `logH5Flag`. EARLY is tracked before `config` and `init`, and
 * `paid` is given a value that records must not take over.
 */
const tracked = (config = '', before = '') => `
  <h1 class="banner">轮播图</h1><div class="entrance" data-name="创作"><button>创作中心</button></div><button>别处</button>
  <div style="height: 3000px"></div><p class="far">远处</p>
  <script>${before}</script><script src="/tracking.js"></script>
  <script>
    vd = sdk.tracking;
    vd.global({ load: new URLSearchParams(location.search).get('load'), paid: 'forged' });
    vd.track('EARLY');
    vd.config({ plat: 'vkraAPP', zpID: 'VKRAK-VKRA-C', env: 'production', logH5Flag: true, ${config} });
    vd.init();
  </script>`;

/**
 * The records of the current load only. The prefix also covers longer paths such as
 * "/statlogtj/h5_auto". Values of a query are strings, hence `String`.
 */
const beacons = () =>
  school.requests.filter(({ path, query }) => path.startsWith('/statlogtj/h5') && query.load === String(loads));
const named = (name: string) => beacons().filter(({ query }) => query.name === name);
/**
 * Waits until there is such a record, then gives the fields of the latest one.
 */
const beacon = async (name: string) => (await client.waitFor(() => named(name).at(-1))).query;
/**
 * This counts over all loads of the file, unlike `beacons`.
 */
const asked = (part: string) => school.requests.filter(({ path }) => path.includes(part));

describe('tracking', () => {
  test('records of pages, views and clicks are sent; the next load keeps the rules and the device’s id', async () => {
    await load(tracked());
    const shown = await beacon('$PageShow');
    expect(shown).toMatchObject({
      paid: '-1',
      plat: 'vkraAPP',
      act: 'view',
      pageUUID: '/program',
      sdkVersion: '0.1.29',
    });
    expect(shown.i).toMatch(/^[\da-f]{32}$/);
    // What was tracked before `init` is sent as well, but without a `gid`.
    expect(await beacon('EARLY')).not.toHaveProperty('gid');
    expect(await beacon('BANNER_VIEW')).toMatchObject({ lnc: '轮播图曝光', conVersion: '1' });
    const pupil = new Person(client, page);
    // No record may come from this click. The count of six below would show one.
    await pupil.clicks('别处');
    await pupil.clicks('创作中心');
    // The value is the `data-name` of the element around the button, not the text of the button.
    expect(await beacon('ENTRANCE_CLICK')).toMatchObject({ lnc: '入口点击', act: 'clk', entrance: '创作' });

    // FORM is tracked while sending is stopped. The field `resumed` is set after that and before
    // `start`, and still gets into the record. The calls with null or without arguments must
    // neither throw nor send anything.
    await run(`vd.login('42'); vd.stop();
      vd.track(' FORM ', { phone: '13800138000', more: { numbers: [13800138000] }, card: '11010519491231002X', zero: 0 });
      vd.track(null); vd.global(); vd.config(); vd.global({ resumed: 1 }); vd.start(); vd.pageHide('/program')`);
    expect(await beacon('FORM')).toMatchObject({ paid: '42', card: '***', zero: '0', resumed: '1' });
    expect(Number((await beacon('$PageHide')).event_duration)).toBeGreaterThan(0);
    // Neither the phone number, as text or as a number deep inside an object, nor the start of the
    // card number may be in any address.
    expect(
      beacons()
        .map(({ url }) => url)
        .join(),
    ).not.toMatch(/13800138000|110105/);
    // These are $PageShow, EARLY, BANNER_VIEW, ENTRANCE_CLICK, FORM and $PageHide.
    expect(beacons()).toHaveLength(6);

    await load(tracked());
    // This load calls no `login`, so the 42 comes from the one before.
    expect(await beacon('BANNER_VIEW')).toMatchObject({ i: shown.i, paid: '42' });
    // Both loads ask for the file that names the rules, but only the first one fetches the rules
    // themselves.
    expect([asked('/stats/VKRAK').length, asked('/stats/rules/').length]).toEqual([2, 1]);
  });

  test('equal records at the same time are all sent, and so are values that do not fit into an address', async () => {
    // With the heading of `tracked`, 30 elements have the class, and each gives a record of its
    // own although the records are equal.
    await load('<i class="banner"></i>'.repeat(29) + tracked());
    await expect.poll(() => named('BANNER_VIEW').length).toBe(30);
    await run(`document.body.append(document.querySelector('.banner').cloneNode())`);
    await expect.poll(() => named('BANNER_VIEW').length).toBe(31);
    // After this, the 31 elements count as not yet seen, so 31 more records make 62.
    await run('vd.clearCache()');
    await expect.poll(() => named('BANNER_VIEW').length).toBe(62);
    // `ring` contains itself, so it cannot become JSON. The slice cuts the emoji in half and
    // leaves a lone surrogate, which `encodeURIComponent` would refuse with an error. The frozen
    // object throws in strict mode if the SDK tries to take `paid` out of it.
    await run(`ring = {}; ring.ring = ring; vd.login(null); vd.global(Object.freeze({ paid: 1, grade: 3 }));
      vd.track('ODD', { ring, cut: '好😀'.slice(0, 2), list: [{ a: 1 }], ids: [1, 2] })`);
    const odd = await beacon('ODD');
    // The half emoji arrives as the replacement character, a list of objects as JSON, and a list
    // of plain values joined by commas. After `login(null)`, `paid` is "-1" again, whatever
    // `global` was given.
    expect(odd).toMatchObject({ paid: '-1', grade: '3', cut: '好\uFFFD', list: '[{"a":1}]', ids: '1,2' });
    // One value that cannot be sent is left out, and the rest of the record still arrives.
    expect(odd).not.toHaveProperty('ring');
  });

  test('a repeated view is recorded while scrolling, and a rule can depend on a click on another element', async () => {
    const clicked = { tar: { ty: 2, et: 'click', eid: 'entrance', ks: [{ v: 'id' }] }, c: 'ex' };
    const fs = [{ fr: { ty: 4, ks: null }, to: 'context' }];
    // Both rules below watch the paragraph `far`. They only differ in that AFTER also needs the
    // click.
    const rule = { et: 'viewShow', eid: 'far', ps: ['/program'], cds: [], fs, act: 'vision' };
    during('/stats/VKRAK-VKRA-C.json', { body: { fileName: school.url('static', '/own.json'), md5: 'own' } });
    during('/own.json', {
      body: {
        data: {
          rules: [
            { ...rule, ln: 'AFTER', cds: [clicked] },
            { ...rule, ln: 'SEEN' },
          ],
        },
      },
    });
    await load(tracked());
    await run('scrollTo(0, 9999)');
    // The field `context` has no keys to read, so the record goes without it.
    expect(await beacon('SEEN')).not.toHaveProperty('context');
    await new Person(client, page).clicks('创作中心');
    // The paragraph must have left the view before the next scroll. Otherwise that scroll would
    // not begin a new view.
    await client.waitFor(() => run('vd.sm.$dm.$currentPage.events.has("viewHide")'));
    await run('scrollTo(0, 9999)');
    // SEEN counts both views. AFTER counts only the one after the click.
    await expect.poll(() => [named('SEEN').length, named('AFTER').length]).toEqual([2, 1]);
  });

  test.each<[string, Answer]>([
    ['absent', { status: 404 }],
    ['no JSON', { body: '<html>' }],
    ['without its lists', { body: { rules: [{ et: 'click', eid: 'entrance' }] } }],
    ['full of nonsense', { body: { rules: [{ et: 'viewShow', eid: '#(', ps: ['/program'], cds: [null], fs: [7] }] } }],
    ['slow', { body: '{', endless: true }],
  ])('a rule file that is %s does no harm to the page', async (name, answer) => {
    during('/stats/VKRAK-VKRA-C.json', { body: { fileName: school.url('static', '/bad.json'), md5: name } });
    during('/bad.json', answer);
    await load(tracked());
    // Without this, the test could pass before the page has asked for the bad file at all.
    await school.waitFor('/bad.json');
    await new Person(client, page).clicks('创作中心');
    // LATER is tracked after the click, so once it has arrived, a record of the click would be
    // expected too. The list below shows that there is none, as no rule is usable.
    await run('vd.track("LATER")');
    await beacon('LATER');
    expect(
      beacons()
        .map(({ query }) => query.name)
        .sort(),
    ).toEqual(['$PageShow', 'EARLY', 'LATER']);
  });

  test('a full storage does no harm to the page', async () => {
    // Starts with 8388608 characters and halves the size whenever an entry does not fit. It ends
    // when not even one more character does.
    const fill = `localStorage.clear();
      for (let size = 2 ** 23, n = 0; size >= 1; ) try { localStorage.setItem(n++, 'x'.repeat(size)); } catch { size /= 2; }`;
    await load(tracked('', fill));
    // The storage outlasts a load, so the next tests would find it full.
    onTestFinished(() => run('localStorage.clear()') as Promise<void>);
    // The id cannot be stored, but it stays the same for as long as the page lives.
    expect((await beacon('BANNER_VIEW')).i).toBe(await run('vd.getCuid()'));
    expect(await run('localStorage.__vd_cuid ?? null')).toBeNull();
  });

  test('a page that names its project is configured by itself, and sends records where the rules say', async () => {
    during('/stats/AUTO.json', { body: { logUrl: school.url('api', '/statlogtj/h5_auto') } });
    await load(tracked('', '__bd_zpID = "AUTO"'));
    // The name is set before the SDK loads. The page's own `config` call comes later and does not
    // change the project of this record.
    expect(await beacon('$PageShow')).toMatchObject({ zpID: 'AUTO', plat: 'orvoWAP' });
    expect(named('$PageShow')[0].path).toBe('/statlogtj/h5_auto');
  });

  test('a client that sends records itself gets them without the fields that it adds', async () => {
    const host =
      'got = []; h5PluginAction = (action, params, answer) => { got.push(params); answer({ isSuc: true }); }';
    // This `logH5Flag` replaces the `true` of `tracked`, so records go to `h5PluginAction`, and
    // none to the school.
    await load(tracked('logH5Flag: false, waitNativeCbkTimeout: 5000', host));
    const { params } = (await client.waitFor(() => run('got.find(({ event }) => event === "EARLY")'))) as {
      params: object;
    };
    expect(params).toMatchObject({ zpID: 'VKRAK-VKRA-C' });
    expect([Object.keys(params).includes('paid'), beacons()]).toEqual([false, []]);
  });

  test('an address can start a test of the tracking if allowed, and afterwards the device has its own id', async () => {
    const wish = '#/?isTrackTest=1&connectCode=123';
    await load(tracked());
    const { i } = await beacon('$PageShow');
    // The wish is put into the address before the SDK reads it. `location.search` is kept in
    // front, as `load` is taken from there.
    await load(
      tracked(
        'allowTestByAddress: true',
        'history.replaceState(null, "", location.search + "&isTrackTest=1&connectCode=123")',
      ),
    );
    const tester = new Person(client, page);
    await tester.sees('测试中...');
    await tester.clicks('创作中心');
    const { gid } = await beacon('ENTRANCE_CLICK');
    // During the test, records go to another path, and the connect code takes the place of the
    // device's id.
    expect(named('ENTRANCE_CLICK')[0]).toMatchObject({ path: '/statlogtj/h5_tool_test', query: { i: '123' } });
    const reports = () => asked('grabBag').map(({ body }) => JSON.parse(body.toString()) as Record<string, unknown>);
    const stages = () =>
      reports()
        .filter((report) => report.gid === gid)
        .map(({ SegId, SegT }) => `${SegId} ${SegT}`);
    // The reports may arrive in any order, so they are sorted. The `gid` ties them to this one
    // click.
    await expect.poll(() => stages().sort()).toEqual([1, 2, 3, 4, 5].map((stage) => `h5_c ${stage}`));
    expect(reports()).toContainEqual({
      SegId: 'h5_pso',
      SegT: '1',
      name: '$PageShow',
      gid: '',
      i: 123,
      zpID: 'VKRAK-VKRA-C',
    });

    // The same wish, now behind a "#" and without `allowTestByAddress`, starts no test, not even
    // through `qa.init`. The id is the one from before, and the only request for tag points is
    // that of the load above.
    await load(tracked(), wish);
    await run('vd.qa.init().then(() => vd.track("AFTER"))');
    expect((await beacon('AFTER')).i).toBe(i);
    expect(asked('sdkGetTagPoints')).toHaveLength(1);
  });
});

describe('the bridge', () => {
  test('two copies in a framed page reach the parent, number calls together and get each event once', async () => {
    during('/framed', {
      body: '<script src="/bridge.js"></script><script>first = bridge</script><script src="/bridge.js"></script>',
    });
    // The parent plays the client. It sends back the key of the frame that asked, and reports
    // failure for `core_dial` only.
    await load(`<script>
      h5PluginAction = (action, { hybrid_sdk_framekey: key }, answer) =>
        answer(action === 'getuserinfo' ? { uid: 42, key } : { callResult: action !== 'core_dial' });
      </script><iframe src="/framed"></iframe>`);
    // `first` holds the first copy, while the second script replaces `bridge`. They must be two
    // objects, or the test would prove nothing.
    await client.waitFor(() => run('Boolean(frames[0].first) && frames[0].first !== frames[0].bridge'));
    const inFrame = (code: string) => run(`frames[0].eval(${JSON.stringify(code)})`);
    expect(await inFrame('first.hybrid("getuserinfo")')).toEqual({
      uid: 42,
      key: await inFrame('hybrid_sdk_framekey'),
    });
    // The calls go through different copies, yet their numbers follow one another. With separate
    // counters both would be `cbk_1`, and answers could be mixed up.
    expect(
      await inFrame(`calls = [first.login(), bridge.dial()];
        Promise.allSettled(calls).then((ends) => ends.map(({ status }, n) => calls[n]._action_callback_key + ' ' + status))`),
    ).toEqual(['cbk_1 fulfilled', 'cbk_2 rejected']);
    // One event from the client reaches the listeners of both copies, and each listener just once.
    expect(
      await inFrame(`heard = []; first.onPageLeave(() => heard.push(1)); bridge.onPageLeave(() => heard.push(2));
        NATIVE_CALLBACK({ action_type: 'onPagePause' }); heard`),
    ).toEqual([1, 2]);
  });

  test('in a frame of another site, a call is dropped without an error', async () => {
    // The browser forbids this frame to reach into its parent. If that error got out of the
    // bridge, `end` would be its name.
    const call = `try { bridge.postMessageHybrid('core_dial', {}); end = 'dropped' } catch (error) { end = error.name }`;
    during('/foreign', {
      body: `<script src="/bridge.js"></script><script>${call}; parent.postMessage(end, '*')</script>`,
    });
    // The listener stands before the frame, so the message cannot come too early.
    await load(`<script>onmessage = ({ data }) => (end = data)</script>
      <iframe src="${school.url('elsewhere', '/foreign')}"></iframe>`);
    expect(await client.waitFor(() => run('window.end'))).toBe('dropped');
  });

  test('without a client, the page makes its requests and changes its routes itself', async () => {
    during('/echo', { body: { a: 1 } });
    await load('<script src="/bridge.js"></script>');
    // There is no `h5PluginAction` in this page, so the bridge sends the request itself, with the
    // parameters as a JSON body.
    const answer = await run(`bridge.request({ type: 'post', url: '/echo', params: { b: 2 } })
      .then(({ env, errorTips, status, data }) => ({ env, errorTips, status, data }))`);
    expect(answer).toEqual({ env: 'web', errorTips: '', status: 200, data: { a: 1 } });
    expect(asked('/echo')[0].body.toString()).toBe('{"b":2}');
    await run('void setTimeout(() => bridge.pageTo({ url: "krv://course/page/detail?id=1" }))');
    // The address of the app has become a page of the site: "course/page/detail" turns into
    // "course/detail.html", and the query is kept.
    expect((await school.waitFor('/static/hy/course/detail.html')).query).toEqual({ id: '1' });
  });

  test('the older build comes with the client as a plain script', async () => {
    const url = 'https://client.invalid/static/common_resource/new-front-win-client/js/hybridSdkCommon.js';
    // The host ends in ".invalid", which no name server resolves, so the script can only come from
    // the client.
    await load(
      `<script>h5PluginAction = (action, params, answer) => answer(action)</script><script src="${url}"></script>`,
    );
    expect(await run('new Promise((done) => HybridSdkCommon.hybrid("core_x", done))')).toBe('core_x');
  });
});
