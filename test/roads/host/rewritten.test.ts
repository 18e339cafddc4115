// Exercises, text editors and older course-ware write whole documents anew. That removes all listeners from them.
import { expect, test } from 'vitest';
import { hasDisplay, openDisplayHere } from '@test/support/display';
import { openHost, plain } from '@test/support/host';

const SCHOOL = 'https://www.school.test/';
const hosts = ['www.school.test'];

const write = (text: string, document = 'document'): string =>
  `${document}.open(); ${document}.write(${JSON.stringify(text)}); ${document}.close()`;
const frame = (sandbox = ''): string =>
  `<iframe ${sandbox} style="position: fixed; inset: 0; width: 100%; height: 100%"></iframe>`;
const inFrame = 'document.querySelector("iframe").contentDocument';
const stop = (name: string): string => `addEventListener('${name}', (event) => event.stopImmediatePropagation(), true)`;

const ways: Record<string, [body: string, code: string]> = {
  'a page': ['', write('<p>again</p>')],
  'a page without an end': ['', `document.open(); document.write('again')`],
  'a page, many times': ['', `for (let time = 0; time < 1000; time++) { ${write('<p>again</p>')} }`],
  'a frame, by the page around it': [
    frame(),
    `${write('1', inFrame)}; setTimeout(() => { ${write('2', inFrame)} }, 100)`,
  ],
  'a frame without scripts': [frame('sandbox="allow-same-origin"'), write('text', inFrame)],
  'a page that keeps keys for itself': ['', write(`<script>${stop('keydown')}</script>`)],
};

test.skipIf(!hasDisplay)('neither key nor wheel reaches the browser after a document was written anew', async () => {
  const display = await openDisplayHere({ desktopKeys: false });
  const pages: Record<string, string> = {};
  const host = await openHost(pages, { headless: false });
  const window = host.windows.create({ width: 600, height: 400, page: { hosts } });
  let closed = 0;
  window.on('close', (event) => {
    closed++;
    event.preventDefault();
  });
  const settled = (): Promise<unknown> => window.page.run('new Promise((done) => setTimeout(done, 500))');
  for (const [name, [body, code]] of Object.entries(ways)) {
    pages[SCHOOL] = `<!doctype html><body>${body}`;
    await window.page.load(SCHOOL);
    await window.page.run(`kept = true; ${code}`);
    await settled();
    const { x, y } = display.activeWindow();
    display.click(x + 100, y + 100);
    display.press('F5');
    display.press('ctrl+r');
    display.turnWheel(x + 100, y + 100);
    await settled();
    expect([name, closed, await window.page.run('[window.kept, devicePixelRatio]')]).toEqual([name, 0, [true, 1]]);
  }
  // The person can still close the window.
  display.press('alt+F4');
  await expect.poll(() => closed).toBe(1);
});

test('a page that was written anew cannot get hold of the client’s listeners', async () => {
  const host = await openHost({ [SCHOOL]: plain('#fff') });
  const { page } = host.windows.create({ width: 600, height: 400, page: { hosts } });
  await page.load(SCHOOL);
  const taken = `new Promise((done) => {
    const taken = [];
    const replace = (owner, name) => {
      const original = owner[name];
      owner[name] = function (...args) {
        taken.push(String(name));
        return Reflect.apply(original, this, args);
      };
    };
    replace(Array.prototype, 'forEach');
    replace(Function.prototype, 'call');
    replace(Function.prototype, 'apply');
    replace(EventTarget.prototype, 'addEventListener');
    document.open();
    document.write('anew');
    document.close();
    setTimeout(() => done(taken), 200);
  })`;
  expect(await page.run(taken)).toEqual([]);
});

test('the client hears a page that was written anew, and hears everything once', async () => {
  const host = await openHost({ [SCHOOL]: plain('#fff') });
  host.messages.handleSync('ask', () => 'heard');
  const scripts = [{ name: 'api', subFrames: true, source: 'window.ask = () => client.callSync("ask");' }];
  const { page } = host.windows.create({ width: 600, height: 400, page: { hosts, scripts } });
  const pressed: string[] = [];
  host.shortcuts.register('Ctrl+Shift+I', () => pressed.push('tools'));
  await page.load(SCHOOL);
  // Some libraries replace this function, and would take the client's listeners for new ones.
  await page.run(`const add = addEventListener;
    addEventListener = (name, listener, ...more) => add(name, (event) => listener(event), ...more);`);
  for (let time = 0; time < 3; time++) await page.run(write('<textarea></textarea><iframe></iframe>'));
  await host.remote.press(host.remote.page(page.id), 'Ctrl+Shift+I');
  await page.run(`document.querySelector('textarea').dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }))`);
  expect(await page.run(`document.querySelectorAll('[popover]').length`)).toBe(1);
  // A press can have the client asked, from an exercise's frame, too.
  expect(await page.run(`${write('exercise', inFrame)}; frames[0].ask()`)).toBe('heard');
  const failure = `new Promise((done) => {
    Object.assign(document.querySelector('iframe'), { onerror: () => done('failed'), src: 'https://nowhere.test:1/' });
  })`;
  host.session.onRequest(() => ({ fail: 'gone' }));
  expect(await page.run(failure)).toBe('failed');
  expect(pressed).toEqual(['tools']);
});
