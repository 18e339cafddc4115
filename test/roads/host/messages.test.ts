/*
 * Checks the channel between scripts in a page and the host: who may use it, in which order
 * messages arrive, which values survive the way, and how embedded plug-in elements talk to their
 * plug-in. Each test opens a host, registers handlers and loads a page of the school, whose
 * scripts then send. Results are compared at both ends, by what the handlers received and by what
 * the page got back.
 */
import { expect, test } from 'vitest';
import type { PageOptions, Sender } from '@/shell';
import { openHost } from '@test/support/host';

test('frames of the school’s hosts have the page API and are answered, all others are not', async () => {
  const frame = (url: string): string => `<iframe src="${url}"></iframe>`;
  // Each frame reports by requesting an image, since a frame without the API has no other way to
  // tell the host. The parts of a report are the frame's host, the answer or no-api, the status of
  // the forged request, and the type of an inner name that should not be visible.
  const ask = `<script>
    const say = (text) => { document.title = text; new Image().src = 'https://www.school.test/said?' + text; };
    let answer = typeof page === 'undefined' ? 'no-api' : page.callSync('who');
    // The reserved address answers nothing without a valid number.
    const forged = new XMLHttpRequest();
    forged.open('GET', 'https://client.invalid/.answer/1-1', false);
    forged.send();
    say(location.host + ':' + answer + ':' + forged.status + ':' + typeof clientToHost);
  </script>`;
  // The frames are nested: school, second host, foreign host, and a school page again. The
  // innermost one shows that a foreign parent does not take the API away from a school frame.
  const host = await openHost({
    'https://www.school.test/': frame('https://course.second.test/') + ask,
    'https://course.second.test/': frame('https://www.elsewhere.test/') + ask,
    'https://www.elsewhere.test/': frame('https://www.school.test/inner') + ask,
    'https://www.school.test/inner': ask,
  });
  const seen: string[] = [];
  // The hook already in place is wrapped, not replaced. It still decides about each request, and
  // the wrapper only notes the address first.
  const { hook } = host.session.requests as unknown as { hook: (request: { url: string }) => unknown };
  host.session.onRequest((request) => {
    seen.push(request.url);
    return hook(request) as undefined;
  });
  const senders: Sender[] = [];
  host.messages.handleSync('who', (sender) => {
    senders.push(sender);
    // The answer is made from the origin that the host knows for the frame. The first two parts of
    // a report therefore agree only if the call was ascribed to the right frame.
    return new URL(sender.frame.origin).host;
  });
  const page: PageOptions = {
    hosts: ['www.school.test', '*.second.test'],
    scripts: [{ name: 'api', source: 'globalThis.page = client;', subFrames: true }],
  };
  const window = host.windows.create({ page });
  await window.page.load('https://www.school.test/');
  const said = (): string[] => seen.filter((url) => url.includes('/said?')).map((url) => url.split('?')[1]);
  await expect
    .poll(() => said().sort())
    .toEqual([
      'course.second.test:course.second.test:403:undefined',
      'www.elsewhere.test:no-api:403:undefined',
      'www.school.test:www.school.test:403:undefined',
      'www.school.test:www.school.test:403:undefined',
    ]);
  // Four frames reported but only three were heard, as the foreign one has no API. Frames load in
  // no fixed order, so both lists are sorted.
  expect(senders.map(({ frame: { url, isTop } }) => [url, isTop]).sort()).toEqual([
    ['https://course.second.test/', false],
    ['https://www.school.test/', true],
    ['https://www.school.test/inner', false],
  ]);
  for (const url of ['https://www.school.test/', 'https://course.second.test/', 'https://www.elsewhere.test/'])
    expect(seen).toContain(url);
});

test('ten thousand messages of three pages all arrive in order, and a flood of one page holds up no other', async () => {
  const host = await openHost();
  const counts = new Map<number, number>();
  const wrong: string[] = [];
  const note = ({ page }: Sender, value: unknown): void => {
    // Each page has one count for all three kinds of message, starting at 1. A message that
    // overtakes one of another kind is therefore noticed as well.
    const expected = (counts.get(page.id) ?? 0) + 1;
    counts.set(page.id, expected);
    if (value !== expected) wrong.push(`page ${page.id}: ${String(value)} in place of ${expected}`);
  };
  host.messages.on('told', note);
  host.messages.handle('asked', (sender, value) => {
    note(sender, value);
    return -(value as number);
  });
  host.messages.handleSync('waited', (sender, value) => {
    note(sender, value);
    return -(value as number);
  });
  const options: PageOptions = {
    hosts: ['www.school.test'],
    scripts: [{ name: 'api', source: 'globalThis.page = client;' }],
  };
  const pages = [1, 2, 3].map(() => host.windows.create({ page: options }).page);
  await Promise.all(pages.map((page) => page.load('https://www.school.test/')));
  // Multiples of 100 are sent synchronously, other multiples of 3 with invoke, and the rest with
  // send: 300 waits, 303 is asked, 304 is told. Promise.all takes the plain numbers from callSync
  // along with the promises.
  const flood = `(async () => {
    const answers = [];
    for (let n = 1; n <= 3334; n++) {
      if (n % 100 === 0) answers.push(page.callSync('waited', n));
      else if (n % 3 === 0) answers.push(page.invoke('asked', n));
      else page.send('told', n);
    }
    return (await Promise.all(answers)).reduce((sum, value) => sum + value, 0);
  })()`;
  const sums = await Promise.all(pages.map((page) => page.run(flood)));
  // This repeats the choice made in the page's script. The 1111 multiples of 3 add up to 1853148,
  // and the 22 multiples of 100 that are not among them add 36300, so each page should return
  // -1889448.
  let expected = 0;
  for (let n = 1; n <= 3334; n++) if (n % 100 === 0 || n % 3 === 0) expected -= n;
  expect(sums).toEqual([expected, expected, expected]);
  // The last number, 3334, is only told and has no answer, so the sums can be there before it has
  // arrived. That is why the counts are polled.
  await expect.poll(() => [...counts.values()]).toEqual([3334, 3334, 3334]);
  expect(wrong).toEqual([]);

  const FLOOD = 1000;
  let floodSoFar = 0;
  host.messages.on('slow', () => {
    // The loop keeps the host's thread busy for 5 ms per message, so the whole flood takes at
    // least five seconds and is still going on when the second page asks.
    for (const end = performance.now() + 5; performance.now() < end;);
    floodSoFar++;
  });
  await pages[0].run(`for (let n = 0; n < ${FLOOD}; n++) page.send('slow')`);
  await pages[1].run(`page.invoke('asked', 3335)`);
  expect(floodSoFar).toBeLessThan(FLOOD);
  // A synchronous call waits for its turn, however long the page's own flood takes.
  expect(await pages[0].run(`page.callSync('waited', 3335)`)).toBe(-3335);
  // No polling here: once the synchronous answer is back, the page's earlier messages must all
  // have been handled.
  expect(floodSoFar).toBe(FLOOD);
});

test('values keep their types, and sending a value that cannot be transferred throws an error', async () => {
  const host = await openHost();
  host.messages.handle('echo', (_, ...args) => args);
  host.messages.handle('fail', () => {
    throw new TypeError('不行');
  });
  const window = host.windows.create({
    page: {
      hosts: ['www.school.test'],
      scripts: [
        { name: 'broken', source: 'throw new Error("at start")' },
        { name: 'api', source: 'globalThis.page = client;' },
      ],
    },
  });
  // The listener is set before the page loads, because the error comes while the page starts. The
  // failing script stands before the one that provides the API, so the calls below also show that
  // it does not stop the next script.
  const broken = new Promise((done) => window.page.once('script-error', (name, error) => done([name, error.message])));
  await window.page.load('https://www.school.test/');
  expect(await broken).toEqual(['broken', 'at start']);
  // The instance of Point only has to keep its field x. For the function, send has to throw at
  // once, as the try block awaits nothing; the class of that error is left open.
  const result = await window.page.run(`(async () => {
    class Point { constructor() { this.x = 1; } }
    const [date, bytes, none, point] = await page.invoke('echo', new Date(5), new Uint8Array([1, 255]), undefined, new Point());
    const error = await page.invoke('fail').catch((error) => error);
    let thrown = '';
    try { page.send('echo', () => 1); } catch (error) { thrown = error.constructor.name; }
    return [date.getTime(), [...bytes], none === undefined, point.x, error.name, error.message, thrown !== ''];
  })()`);
  expect(result).toEqual([5, [1, 255], true, 1, 'TypeError', '不行', true]);
});

test('an embedded element of a plug-in’s type can talk to the plug-in, one of another type to nobody', async () => {
  const host = await openHost({
    'https://www.school.test/':
      '<embed id="known" type="application/x-ppapi-kpplogger"><embed id="other" type="text/x">',
  });
  const heard: unknown[] = [];
  // The outer function gets the way back to the element, and the function it returns receives what
  // the element posts. The registered name is the end of the element's type,
  // application/x-ppapi-kpplogger.
  host.plugins.register('kpplogger', (post) => (data) => {
    heard.push(data);
    post({ echo: data });
  });
  const window = host.windows.create({ page: { hosts: ['www.school.test'] } });
  await window.page.load('https://www.school.test/');
  // The element of the other type posts first, so its message would have had its chance before the
  // answer to the second one ends the script.
  const answer = await window.page.run(`new Promise((done) => {
    const [known, other] = document.querySelectorAll('embed');
    known.addEventListener('message', (event) => done(event.data));
    other.postMessage('lost');
    known.postMessage('hello');
  })`);
  expect(answer).toEqual({ echo: 'hello' });
  expect(heard).toEqual(['hello']);
});
