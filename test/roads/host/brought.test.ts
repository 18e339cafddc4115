/*
 * Checks which documents may call the client, and what a frame may show to the person, depending
 * on who brought the document there. The school, its services and strangers all serve the same
 * agent page, which runs code that it gets by message. A test therefore writes its case as code
 * for the outermost page, which opens frames and passes quoted code on into them. Whether a
 * document may call is what the client reports as `mayCall`. Documents without the script of the
 * client answer `no API` instead.
 */
import { expect, test, vi } from 'vitest';
import type { BrowserHost } from '@/shell/host';
import type { RequestDecision } from '@/shell/types';
import { openHost } from '@test/support/host';

vi.setConfig({ testTimeout: 120_000 });

const school = 'https://www.school.test/page';
/** Another host of the school with pages. */
const course = 'https://course.school.test/page';
/** A host of the school that keeps what pupils upload. */
const drawing = 'https://store.school.test/drawing';
const stranger = 'https://www.stranger.test/page';
const fraud = 'https://www.stranger.test/fraud';

/** Runs code for the page around it. `lead` waits until what it does has brought another document into the frame. */
const agent = `<!doctype html><body><script>
  addEventListener('message', async ({ data, source }) => {
    if (data.code) source.postMessage({ id: data.id, answer: await eval(data.code) }, '*');
  });
  const ask = async (opened, code) => {
    const frame = await opened;
    return new Promise((done) => {
      const id = Math.random();
      addEventListener('message', ({ data }) => data.id === id && 'answer' in data && done(data.answer));
      frame.contentWindow.postMessage({ id, code }, '*');
    });
  };
  const lead = async (opened, act) => {
    const frame = await opened;
    return new Promise((done) => {
      frame.addEventListener('load', () => done(frame), { once: true });
      if (typeof act === 'string') ask(frame, act);
      else act(frame);
    });
  };
  const open = (properties) =>
    lead(document.createElement('iframe'), (frame) => document.body.append(Object.assign(frame, properties)));
  const check = (opened) => ask(opened, 'mayCall()');
  const mayCall = () => window.askClient ? askClient() : 'no API';
</script>`;

/**
 * Opens a host on which every address has an answer. Parameters in the address choose a redirect:
 * with `moved` the client itself changes the address, with `to` the server sends a 302. The first
 * serves to check that the two are judged differently.
 */
async function openSchool(): Promise<BrowserHost> {
  const host = await openHost();
  let hasBroken = '';
  host.session.onRequest(({ url }): RequestDecision => {
    // The assignment is the error's text and the mark that it has happened, so the address fails
    // once and then loads.
    if (url.endsWith('?breaks') && !hasBroken) return { fail: (hasBroken = 'once') };
    const { searchParams } = new URL(url);
    const redirect = searchParams.get('moved');
    if (redirect) return { redirect };
    // The server makes the client believe that the frame comes from the address that it wants to open.
    const to = url === fraud ? `https://client.invalid/.mail/${encodeURIComponent(fraud)}` : searchParams.get('to');
    if (to) return { respond: { status: 302, headers: { location: to } } };
    return { respond: { status: 200, headers: { 'content-type': 'text/html' }, body: agent } };
  });
  // Sends the client's own judgement of the calling document back to it, so the pages need no
  // knowledge of the rules.
  host.messages.handle('mayCall', ({ mayCall }) => mayCall);
  return host;
}

/**
 * The script goes to pages of `hosts`, in frames too. A document of `serviceHosts` does not get
 * it, but may redirect to the school without making the document there a stranger's.
 */
const options = {
  hosts: ['www.school.test', 'course.school.test'],
  serviceHosts: ['store.school.test'],
  scripts: [
    {
      name: 'api',
      source: `window.askClient = () => client.invoke('mayCall'); window.tellClient = client.send;`,
      subFrames: true,
    },
  ],
};

/**
 * Turns code into a string literal, so that it can stand within other code. Each frame that the
 * code has to pass through needs one more call.
 */
const text = JSON.stringify;
/**
 * The result is code for a promise of the frame, which `ask`, `check` and `lead` accept as their
 * first argument.
 */
const from = (url: string): string => `open({ src: ${text(url)} })`;
/**
 * Is evaluated in the page, where it yields the agent's own markup. A frame without an address can
 * then answer like the others.
 */
const copy = 'document.documentElement.outerHTML';
/** A frame in which a stranger has sent itself to the school. */
const brought = `lead(${from(stranger)}, 'location = ${text(course)}')`;

/** Each returns whether the document that it brings into a frame may call the client. */
const ofSchool: Record<string, string> = {
  'opened by the school': `check(${from(course)})`,
  'within a frame of the school': `ask(${from(course)}, ${text(`check(${from(school)})`)})`,
  'that moves on': `check(lead(${from(course)}, 'location = "?2"'))`,
  'loaded again': `check(lead(${from(course)}, 'location.reload()'))`,
  'that goes back': `check(lead(lead(${from(course)}, 'location = "?2"'), 'history.back()'))`,
  'redirected by a service of the school': `check(${from(`${drawing}?to=${course}`)})`,
  'without an address': `check(open({ srcdoc: ${copy} }))`,
  'made by the school': `check(open({ src: URL.createObjectURL(new Blob([${copy}], { type: 'text/html' })) }))`,
  'that takes the place of a stranger': `check(lead(${from(stranger)}, (frame) => (frame.src = ${text(course)})))`,
  'that takes the place of a brought one': `check(lead(${brought}, (frame) => (frame.src = '${course}?2')))`,
};
/**
 * The counterpart, where every answer must be false. What counts is how the document came into the
 * frame, not its address. Loading it again, moving on from it or going back to it does not change
 * who brought it, and a document within it is judged in the same way.
 */
const ofStranger: Record<string, string> = {
  'opened by a stranger': `ask(${from(stranger)}, ${text(`check(${from(school)})`)})`,
  'opened by a neighbour in the network': `ask(${from('https://192.168.0.5/page')}, ${text(`check(${from(school)})`)})`,
  'opened by a drawing': `ask(${from(drawing)}, ${text(`check(${from(school)})`)})`,
  'to which a stranger goes': `check(${brought})`,
  'to which a stranger posts a form': `check(lead(${from(stranger)}, ${text(
    `document.body.innerHTML = '<form method="post" action="${school}">'; document.forms[0].submit()`,
  )}))`,
  'to which a stranger refreshes': `check(lead(${from(stranger)}, ${text(
    `document.head.innerHTML = '<meta http-equiv="refresh" content="0;url=${school}">'`,
  )}))`,
  'to which a drawing goes by loading another address again': `check(lead(${from(drawing)}, ${text(
    `history.replaceState(null, '', '?to=${school}'); location.reload()`,
  )}))`,
  'to which a stranger redirects': `check(${from(`${stranger}?to=${school}`)})`,
  'to which the client moves a foreign address': `check(${from(`${stranger}?moved=${school}`)})`,
  'to which a stranger goes back': `check(
    lead(lead(${from(course)}, (frame) => (frame.src = ${text(stranger)})), 'history.back()'),
  )`,
  'brought, and loaded again': `check(lead(${brought}, 'location.reload()'))`,
  'brought, that moves on': `check(lead(${brought}, 'location = "?2"'))`,
  'brought, to which the school goes back': `check(
    lead(lead(${brought}, (frame) => (frame.src = '${course}?2')), 'history.back()'),
  )`,
  'within a brought one': `ask(${brought}, ${text(`check(${from(school)})`)})`,
  'without an address in a brought one': `ask(${brought}, ${text(`check(open({ srcdoc: ${copy} }))`)})`,
};

test('a document may call the client only if no stranger has brought it, or one around it', async () => {
  const host = await openSchool();
  const window = host.windows.create({ width: 600, height: 400, page: options });
  await window.page.load(school);
  // The arrow function makes the code one expression with a promise, which the page resolves
  // before it answers.
  const run = (code: string): Promise<unknown> => window.page.run(`(async () => ${code})()`);
  // A soft expectation lets the remaining cases run after a failure, and the name tells which one
  // failed.
  for (const [name, code] of Object.entries(ofSchool)) expect.soft(await run(code), name).toBe(true);
  for (const [name, code] of Object.entries(ofStranger)) expect.soft(await run(code), name).toBe(false);
  // The drawing is served by a service host, so the script is missing there and the client is not
  // asked.
  expect(await run(`check(${from(drawing)})`)).toBe('no API');

  // The last words of a frame come when the frame around it is gone already.
  const last: [url: string, may: boolean][] = [];
  host.messages.on('last', ({ frame, mayCall }) => last.push([frame.url, mayCall]));
  // `void` is needed because the agent posts the result back, and a function cannot be sent in a
  // message.
  const speaking = `ask(${from(school)}, 'void (onpagehide = () => { tellClient("last") })')`;
  // The inner frame is the school's both times. Only the frame around it differs, and that has to
  // decide even after its removal.
  for (const around of [course, stranger])
    await run(
      `(async () => { const frame = await ${from(around)}; await ask(frame, ${text(speaking)}); frame.remove(); })()`,
    );
  await expect
    .poll(() => last)
    .toEqual([
      [school, true],
      [school, false],
    ]);

  // A view can show a stranger's page, which can lead it to the school.
  const { page } = window.createView(options);
  /** The page answers before it leaves. */
  const soon = (code: string): Promise<unknown> => page.run(`void setTimeout(() => { ${code} })`);
  // Each step begins where the one before it ended, history included, so the order matters. For
  // example, the client loads the school, which may call, and `history.back()` then returns to the
  // course page that a stranger's page had led to, which still may not. A `moved` address counts
  // as the client's own choice if the client loads it, but not if a page goes to the stranger's
  // address itself.
  const steps: [does: () => unknown, at: string, may: boolean | 'no API'][] = [
    [() => page.load(stranger), stranger, 'no API'],
    [() => soon(`location = ${text(school)}`), school, false],
    [() => soon('location.reload()'), school, false],
    [() => page.reload(), school, false],
    [() => soon(`location = ${text(course)}`), course, false],
    [() => page.load(school), school, true],
    [() => soon('history.back()'), course, false],
    [() => page.load(`${stranger}?to=${school}`), school, false],
    [() => page.load(`${drawing}?to=${school}`), school, true],
    [() => page.load(`${stranger}?moved=${school}`), school, true],
    [() => soon(`location = '${course.replace('https', 'http')}?moved=${course}'`), course, true],
    [() => soon(`location = '${stranger}?moved=${school}'`), school, false],
    [() => page.load(course), course, true],
    // What a stranger does in a frame has no effect on the page's own history.
    [() => soon(`${brought}.then(() => (location = '?2'))`), `${course}?2`, true],
    [() => soon('history.back()'), course, true],
    [() => page.load(`${school}?breaks`).catch(() => page.reload()), `${school}?breaks`, true],
  ];
  for (const [index, [does, at, may]] of steps.entries()) {
    // Listens before the step begins, since a load may finish before `does` returns.
    const loaded = new Promise((done) => page.once('load-finished', () => done(true)));
    await does();
    await loaded;
    // The address is compared as well, so that an answer from the document before the step cannot
    // pass for the new one.
    expect(await page.run('(async () => [location.href, await mayCall()])()'), `step ${index}`).toEqual([at, may]);
  }
});

test('a stranger’s frame does not speak to the person', async () => {
  const host = await openSchool();
  const { page } = host.windows.create({ width: 600, height: 400, page: options });
  const turnedAway: unknown[] = [];
  // Records each address that was not opened as a page, and whether it may be handed on.
  host.app.on('turned-away', (_page, url, mayOpen) => turnedAway.push([url, mayOpen]));
  await page.load(school);
  // Tries a mail address, an alert, a notification, a question and an alert from a frame without
  // an address. The result has the permission, the answer to the question and a 0 that shows that
  // the inner frame has loaded.
  const say = (name: string): string => `
    location = 'mailto:${name}@a.test';
    alert(${text(name)});
    Promise.all([Notification.requestPermission(), confirm(${text(name)}), open({ srcdoc: '<script>alert("${name}")</script>' }).then(() => 0)])`;
  // The first part of the host name becomes the text of the dialogs, `www` for the stranger and
  // `course` for the school, so the dialogs show which frame spoke.
  const inFrame = (url: string): Promise<unknown> =>
    page.run(`ask(${from(url)}, ${text(say(new URL(url).hostname.split('.')[0]))})`);
  // Looks at the frame's own window and at that of a new, empty frame within it, from which
  // `print` could otherwise be borrowed.
  const printing = `[self, document.body.appendChild(document.createElement('iframe')).contentWindow].map((scope) => typeof scope.print)`;
  expect(await page.run(`ask(${from(stranger)}, ${text(`[...${printing}, document.execCommand('print')]`)})`)).toEqual([
    'undefined',
    'undefined',
    false,
  ]);
  expect(await page.run(printing)).toEqual(['function', 'function']);
  // The same holds for a page of the school that a stranger has brought. It does not fill the screen either.
  const covering = `new Promise((done) => {
    onbeforeprint = () => done('prints');
    setTimeout(done, 500, document.fullscreenEnabled);
    print();
  })`;
  // Has the school's address but was sent there by a stranger. Its answer must be false, which
  // means that it did not print within half a second and that full screen is not available.
  const broughtHere = `lead(${from(stranger)}, 'location = ${text(school)}')`;
  expect(await page.run(`ask(${from(school)}, ${text(covering)})`)).toBe('prints');
  expect(await page.run(`ask(${broughtHere}, ${text(covering)})`)).toBe(false);
  // The browser does not wait with the scripts of such a frame until the client has prepared it.
  const sandboxed = `open({ sandbox: 'allow-scripts allow-modals', srcdoc: ${copy} })`;
  // Keeps the frames in global variables of their pages, because a frame cannot be sent in a
  // message. The next call reaches them by these names.
  await page.run(
    `void (sandboxed = ${from(stranger)}.then((frame) => ask(frame, ${text(`void (inner = ${sandboxed})`)}).then(() => frame)))`,
  );
  await expect.poll(() => page.run(`ask(sandboxed, ${text(`ask(inner, 'typeof print')`)})`)).toBe('undefined');
  // Three answers for the three dialogs of the course page: alert, question and inner alert. A
  // dialog of the stranger would use one of them up and appear in `shown`.
  for (let count = 0; count < 3; count++) host.dialogs.answerNext(0);
  // The question is answered with false without being shown.
  expect(await inFrame(stranger)).toEqual(['denied', false, 0]);
  await page.run(`void ${from(stranger)}.then((frame) => (frame.src = ${text(fraud)}))`);
  // Waits for the stranger's mail address and for the redirect to the client's own host, so that
  // the order of the list is certain before the course page adds its entry.
  await expect.poll(() => turnedAway.length).toBe(2);
  // Notifications are denied to the school's frame as well, but its question reaches the person
  // and is confirmed.
  expect(await inFrame(course)).toEqual(['denied', true, 0]);
  expect(host.dialogs.shown).toMatchObject([{ message: 'course' }, { message: 'course' }, { message: 'course' }]);
  await expect
    .poll(() => turnedAway)
    .toEqual([
      ['mailto:www@a.test', false],
      [fraud, false],
      ['mailto:course@a.test', true],
    ]);
});
