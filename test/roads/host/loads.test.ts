/*
 * Checks when the host reports a load as finished or failed, against a local server whose answers
 * hang, break off, refuse or lead elsewhere. openWindow starts that server, a host that resolves
 * the test addresses to it, and a window, and only then installs a fake clock in this process.
 * Tests of the time limit start a load, wait until it has reached the state in question, advance
 * the clock and compare the outcomes collected in told. Timers inside a page run in the browser
 * and keep real time.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { Answer } from '@school/answers';
import type { HostPage, WindowOptions } from '@/shell';
import { openHost } from '@test/support/host';
import { startTrialSchool } from '@test/support/trial/school';

vi.setConfig({ testTimeout: 120_000 });

/** Tests do not wait for this time, but advance the clock. It is long, so that a busy machine never reaches it. */
const SHOW_WITHIN_MS = 300_000;

/**
 * Twice the time limit, so a load of this path is ended by the limit and not by a late answer.
 */
const never: Answer = { delayMs: 600_000 };
const picture = '<img src="/never">';
const answers: Record<string, Answer> = {
  '/page': { body: '<p>Lesson' },
  '/slow': { body: '<p>Lesson', delayMs: 500 },
  '/never': never,
  '/dropped': { drop: true },
  '/headers': { endless: true },
  '/empty': { body: '' },
  '/broken-off': { body: `<title>Lesson</title>${' '.repeat(4000)}<p>Lesson`, cut: true },
  '/204': { status: 204 },
  '/refused': { status: 403, body: '<h1>403 Forbidden</h1><a href="mailto:a@school.test">Administrator</a>' },
  '/refused-data': { status: 429, body: { error: 'busy' } },
  '/found-by-script': { status: 404, body: '<div id="app"></div><script>app.innerText = "Lesson"</script>' },
  '/lost-page': { status: 404, body: '<p>Not here</p><a href="/page">Lessons</a>' },
  '/terms.pdf': { body: '%PDF-1.4\ntrailer<<>>', headers: { 'content-type': 'application/pdf' } },
  '/drawing.svg': { body: '<svg xmlns="http://www.w3.org/2000/svg"/>', headers: { 'content-type': 'image/svg+xml' } },
  '/download': { body: 'x', headers: { 'content-disposition': 'attachment' } },
  '/script-hangs': { body: '<body style="background:red"><script src="/never"></script><p>Lesson' },
  '/slow-script': { body: '<div id="app"></div><script src="/half"></script>' },
  '/app-hangs': { body: '<div id="app"></div><script async src="/never"></script>' },
  '/app': { body: '<div id="app"></div>' },
  '/app-waits': { body: '<div id="app"></div><script type="module">fetch("/never")</script>' },
  '/picture-hangs': { body: `<p>Lesson ${picture}` },
  '/frame-shows': { body: '<iframe src="/picture-hangs"></iframe>' },
  '/leads-on': { body: '<script>location.replace("/slow")</script>' },
  '/leads-nowhere': { body: '<script>location.replace("/204")</script>' },
  '/leads-to-silence': {
    body: `<p>Wait<script>
      onload = () => location.replace('/never');
      setInterval(() => fetch('/page').catch(() => {}), 20);
    </script>`,
  },
  '/routes': {
    body: `<p>Lesson <img src="/slow"><script>
      let route = 0;
      setInterval(() => (route++ % 2 ? (location.hash = route) : history.pushState(null, '', '#' + route)), 20);
    </script>`,
  },
};

async function openWindow(options: WindowOptions = {}) {
  const school = await startTrialSchool();
  onTestFinished(() => school.close());
  school.answer({}, ({ path }) => answers[path]);
  const host = await openHost({}, { resolve: { '*.school.test': `127.0.0.1:${school.port}` } });
  // The handler returns nothing, so requests go on to the trial school instead of being answered
  // here.
  host.session.onRequest(() => {});
  const window = host.windows.create({ ...options, page: { showWithinMs: SHOW_WITHIN_MS } });
  const page = host.remote.page(window.page.id);
  // An answer from the page shows that it is up before the timers are replaced, so opening it does
  // not depend on the fake clock.
  await page.run('0');
  // The fake clock also moves along with real time, so short waits still end without help.
  // setInterval and Date stay real.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'], shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const origin = 'http://www.school.test';
  return {
    window,
    page,
    origin,
    school,
    told: listen(page),
    load: (path: string) => page.load(origin + path),
    asked: (path: string) => school.waitFor(path),
    /** Waits until the code is true in the page, even while it loads. */
    until: (code: string) => expect.poll(() => page.evaluate(code)).toBe(true),
  };
}

/**
 * Gives code to evaluate in a page, not a result. The browser records this entry once text or a
 * picture is painted, so an empty page has none. Another frame can be named only if it has the
 * same origin.
 */
const hasPainted = (frame = 'window'): string =>
  `${frame}.performance.getEntriesByName('first-contentful-paint').length > 0`;

/**
 * Collects the outcomes in the order in which they are reported, so it has to listen before the
 * first load. Tests empty the list between their cases.
 */
function listen(page: HostPage): string[] {
  const told: string[] = [];
  page.on('load-finished', () => told.push('finished'));
  page.on('load-failed', ({ text }) => told.push(text.replace('net::ERR_', '')));
  return told;
}

test('a load is reported as finished once, even if this page or the last one changes its route', async () => {
  const { page, told, load, origin } = await openWindow();
  let started = 0;
  page.on('load-started', () => started++);
  await load('/routes');
  expect(await page.run('document.readyState')).toBe('complete');
  await load('/slow');
  expect(await page.run('location.pathname')).toBe('/slow');
  await load('/routes');
  page.reload();
  expect(await page.run('performance.getEntriesByType("navigation")[0].type')).toBe('reload');
  // The page changes its hash on every second tick of 20 ms. Waiting 200 ms more lets several
  // route changes happen after the reload, and none of them may add an outcome.
  await page.run('new Promise((done) => addEventListener("hashchange", () => setTimeout(done, 200)))');
  // Only the fragment differs from the current address, so the document stays. The count remains
  // at four starts: /routes, /slow, /routes and the reload.
  await page.load(`${origin}/routes#/lessons`);
  expect([started, told]).toEqual([4, ['finished', 'finished', 'finished', 'finished']]);
});

test('a load that is replaced by another does not count as failed, and the other gets the full time', async () => {
  const { page, told, load, asked, until } = await openWindow();
  // The first two loads are replaced at once. Their promises must still resolve, or Promise.all
  // would reject, and only /page adds an outcome.
  await Promise.all([load('/204'), load('/dropped'), load('/page')]);
  const silent = load('/never');
  await asked('/never');
  vi.advanceTimersByTime(SHOW_WITHIN_MS * 0.6);
  const empty = load('/headers');
  await until('location.pathname === "/headers"');
  vi.advanceTimersByTime(SHOW_WITHIN_MS * 0.6);
  // By now 1.2 times the limit has passed since /never was asked for, but only 0.6 since /headers
  // replaced it. The next step brings /headers to 1.2 as well, and it times out.
  expect(told).toEqual(['finished']);
  vi.advanceTimersByTime(SHOW_WITHIN_MS * 0.6);
  await expect(empty).rejects.toThrow('ERR_TIMED_OUT');
  // The replaced load resolves, although its address never answered.
  await silent;
  await load('/page');
  expect(await page.run('location.pathname')).toBe('/page');
  expect(told).toEqual(['finished', 'TIMED_OUT', 'finished']);
});

// The table sets close cases against each other. A document with just an empty element is
// finished, while an empty body is not. An error status fails with a bare refusal or with data,
// but counts as finished if a script fills the page or a link leads to another page of the site.
test('a load that ends without a document, with an empty one or with a refusal fails at once', async () => {
  const { page, told, load } = await openWindow();
  const wanted = {
    '/204': ['ABORTED'],
    '/app': ['finished'],
    '/download': ['ABORTED'],
    '/empty': ['EMPTY_RESPONSE'],
    '/broken-off': ['EMPTY_RESPONSE'],
    '/leads-nowhere': ['EMPTY_RESPONSE'],
    '/leads-on': ['finished'],
    '/refused': ['HTTP_RESPONSE_CODE_FAILURE'],
    '/refused-data': ['HTTP_RESPONSE_CODE_FAILURE'],
    '/found-by-script': ['finished'],
    '/lost-page': ['finished'],
    '/terms.pdf': ['finished'],
    '/drawing.svg': ['finished'],
  };
  for (const [path, outcome] of Object.entries(wanted)) {
    // The rejection is swallowed because the outcome is read from told, which is emptied for the
    // next path.
    await load(path).catch(() => {});
    expect(told.splice(0), path).toEqual(outcome);
  }
  await expect(page.load('https://')).rejects.toThrow('no address');
  // A bad file path throws at once instead of rejecting, yet it is reported as a failed load too.
  expect(() => page.loadFile('/lessons/index.html')).toThrow('not in a folder');
  await expect.poll(() => told).toEqual(['INVALID_URL', 'FILE_NOT_FOUND']);
});

test('a page fails if it shows nothing in time, but not if it shows something and still loads', async () => {
  const { page, school, told, load, asked, until } = await openWindow();
  // Each case names how to tell that the load has got as far as it can. An empty outcome means
  // neither finished nor failed, since the picture still hangs. The order matters: /picture-hangs
  // comes last because the loop after the cases needs its page.
  const cases: [path: string, isStuck: () => Promise<unknown>, outcome: string[]][] = [
    ['/never', () => asked('/never'), ['TIMED_OUT']],
    ['/headers', () => until('location.pathname === "/headers"'), ['TIMED_OUT']],
    ['/script-hangs', () => until('document.body?.style.background === "red"'), ['TIMED_OUT']],
    ['/app-hangs', () => until('document.readyState === "interactive"'), ['TIMED_OUT']],
    ['/leads-to-silence', () => asked('/never'), ['TIMED_OUT']],
    ['/frame-shows', () => until(hasPainted('frames[0]')), []],
    ['/picture-hangs', () => until(hasPainted()), []],
  ];
  for (const [path, isStuck, outcome] of cases) {
    school.requests.length = 0;
    // Not awaited, because these loads hang until the clock is advanced.
    load(path).catch(() => {});
    await asked(path);
    await isStuck();
    vi.advanceTimersByTime(SHOW_WITHIN_MS);
    expect(told.splice(0), path).toEqual(outcome);
  }

  // It also does not fail if it asks for something that is no document while a picture still hangs.
  for (const path of ['/download', '/204']) {
    // The page itself navigates here, unlike a load that the host asks for, where the same two
    // paths are reported as ABORTED.
    await page.evaluate(`void (location.href = '${path}')`);
    await asked(path);
    // A page answers only after its navigation has ended.
    await until('true');
    vi.advanceTimersByTime(SHOW_WITHIN_MS);
    expect(told, path).toEqual([]);
  }
});

test('the time of a page begins only when a slow browser has made its frame', async () => {
  const { window, origin, told } = await openWindow();
  const { page } = window.createView({ showWithinMs: SHOW_WITHIN_MS });
  const loaded = page.load(`${origin}/page`);
  // The whole limit passes before the browser has had a chance to answer, and the load must still
  // succeed. The second load finds the frame in place, so the same step ends it.
  vi.advanceTimersByTime(SHOW_WITHIN_MS);
  await loaded;
  const silent = page.load(`${origin}/never`);
  vi.advanceTimersByTime(SHOW_WITHIN_MS);
  await expect(silent).rejects.toThrow('ERR_TIMED_OUT');
  // told listens to the window's own page, which the failure in the view must not touch.
  expect(told).toEqual([]);
});

test('a page on a slow line is waited for as long as it gets data', async () => {
  const { window, page, told, load, asked, school } = await openWindow();
  const isHalfThere = async (): Promise<void> => {
    // Listens before the data is sent, so that its arrival cannot be missed.
    const data = new Promise<void>((done) => window.page.onData(done));
    sendHalf();
    await data;
  };
  let sendHalf = (): void => {};
  // The opening of a script comment, filled up to 50,000 bytes and never ended, so data arrives
  // but the script cannot run.
  const half: Answer = { body: Buffer.from('/*'.padEnd(50_000)), endless: true };
  // The answer is held back until sendHalf is called. That function is set only when the request
  // arrives, so a test must wait for /half first.
  school.answer('/half', () => new Promise((done) => (sendHalf = () => done(half))));
  const fetchData = (): Promise<unknown> => page.evaluate(`fetch('/page').then((answer) => answer.text())`);
  // Waits for three new requests from the page that is being left, which fetches every 20 ms. Its
  // data must not extend the time of the page that follows.
  const lastPageGetsData = (): Promise<unknown> => {
    school.requests.length = 0;
    return expect.poll(() => school.requests.length).toBeGreaterThan(2);
  };
  // The early outcomes are read 1.2 limits after the start but only 0.6 after the data, so a load
  // whose data counts has not timed out. The late ones are read after one more limit, 1.6 after
  // the data, when each has timed out exactly once.
  const cases: [path: string, file: string, data: () => Promise<unknown>, early: string[], late: string[]][] = [
    ['/slow-script', '/half', isHalfThere, [], ['TIMED_OUT']],
    ['/app-waits', '/never', fetchData, ['finished'], ['finished', 'TIMED_OUT']],
    ['/leads-to-silence', '/never', lastPageGetsData, ['TIMED_OUT'], ['TIMED_OUT']],
  ];
  for (const [path, file, data, early, late] of cases) {
    school.requests.length = told.length = 0;
    load(path).catch(() => {});
    await asked(file);
    vi.advanceTimersByTime(SHOW_WITHIN_MS * 0.6);
    await data();
    vi.advanceTimersByTime(SHOW_WITHIN_MS * 0.6);
    // A real pause in the browser gives a wrong report time to arrive before the list is compared.
    await page.evaluate('new Promise((done) => setTimeout(done, 100))');
    expect(told, path).toEqual(early);
    vi.advanceTimersByTime(SHOW_WITHIN_MS);
    await expect.poll(() => told, { message: path }).toEqual(late);
  }
});

test('an application that has loaded but stays empty fails, unless there are views over it', async () => {
  const { window, page, told, load } = await openWindow();
  const cases: [meanwhile: () => unknown, outcome: string[]][] = [
    [() => {}, ['finished', 'TIMED_OUT']],
    [() => page.evaluate('app.innerText = "Lesson"'), ['finished']],
    [
      () => {
        // The view is gone again before the time runs out, and even so the empty page below it
        // does not fail.
        const view = window.createView();
        window.attach(view);
        view.destroy();
      },
      ['finished'],
    ],
  ];
  for (const [meanwhile, outcome] of cases) {
    await load('/app-waits');
    await meanwhile();
    vi.advanceTimersByTime(SHOW_WITHIN_MS);
    await page.evaluate('new Promise((done) => setTimeout(done, 100))');
    expect(told.splice(0)).toEqual(outcome);
  }
});

test('a hidden window becomes ready and does not fail while a picture hangs', async () => {
  const { window, told, load } = await openWindow({ show: false });
  // Listens before the load starts, as the event may come while the picture still hangs.
  const ready = new Promise<void>((done) => window.once('ready-to-show', done));
  void load('/picture-hangs');
  await ready;
  vi.advanceTimersByTime(SHOW_WITHIN_MS);
  expect(told).toEqual([]);
});

test('a hidden window becomes ready however late its page is filled, if data has come until then', async () => {
  const { window, page, load } = await openWindow({ show: false });
  const ready = new Promise<void>((done) => window.once('ready-to-show', done));
  await load('/app-waits');
  // Two steps of 0.6 exceed the limit together, but each ends with new data, so the time never
  // runs out in between.
  for (let part = 0; part < 2; part++) {
    vi.advanceTimersByTime(SHOW_WITHIN_MS * 0.6);
    await page.evaluate(`fetch('/page').then((answer) => answer.text())`);
  }
  await page.evaluate('app.innerText = "Lesson"');
  // Nothing is compared here: the test passes if the event comes at all, and otherwise runs into
  // its timeout.
  await ready;
});

test('a loaded page stays when it starts a download, and fails when it goes to an address that fails', async () => {
  const { page, told, load } = await openWindow();
  await load('/page');
  for (const path of ['/download', '/204', '/dropped']) {
    // Each navigation must have stopped before the next begins, or it would be replaced and its
    // outcome lost.
    const stopped = new Promise<void>((done) => page.once('load-stopped', done));
    await page.run(`void (location.href = '${path}')`);
    await stopped;
  }
  // The download and the 204 add nothing. The two entries come from the first load and from
  // /dropped.
  expect(told).toEqual(['finished', 'EMPTY_RESPONSE']);
});
