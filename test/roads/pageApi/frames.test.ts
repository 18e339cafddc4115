import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { startSchool, type School } from '@school/server';
import { startClient, type Client } from '@test/support/client';

let school: School;
let client: Client;
beforeAll(async () => {
  school = await startSchool();
  client = await startClient({ school });
});
afterAll(() => school.close());

/** Notes what it hears, and runs what the top frame wants to know. */
const listener = `<script>
  window.heard = [];
  for (const name of ['RetIsSupportEyepro', 'ReisPC'])
    window.KCefClient?.addEventListener(name, (payload) => heard.push([name, payload.fromid]));
  addEventListener('message', async ({ data, source }) => {
    if ('code' in data) source.postMessage({ id: data.id, answer: await eval(data.code) }, '*');
  });
  window.ask = (frame, code) => new Promise((done) => {
    const id = Math.random();
    addEventListener('message', ({ data }) => data.id === id && 'answer' in data && done(data.answer));
    frame.postMessage({ id, code }, '*');
  });
</script>`;

const frames = ['own site', 'other site', 'stranger'] as const;
let page: number;
let windowId: number;
let urls: string[];

/** Runs code in the page's frame of that name, or in its top frame. */
const run = (frame: (typeof frames)[number] | 'top', code: string): Promise<unknown> =>
  client.run(page, frame === 'top' ? code : `ask(window[${frames.indexOf(frame)}], ${JSON.stringify(code)})`);

beforeEach(async () => {
  urls = [school.url('course', '/frame'), school.url('velkina', '/frame'), school.url('elsewhere', '/frame')];
  school.answer('/frame', { body: listener });
  school.answer('/top', { body: listener + urls.map((url) => `<iframe src="${url}"></iframe>`).join('') });
  ({ pageId: page, id: windowId } = await client.do('open', { url: school.url('course', '/top') }));
});

test('a reply reaches the frame that has asked, of whatever site, and no other', async () => {
  for (const frame of ['top', 'own site', 'other site'] as const) {
    await run(frame, 'KCefClient.invokeMethod("IsSupportEyepro")');
  }
  // Says the end to all of them: replies keep their order.
  await run('own site', 'KCefClient.invokeMethod("isPC")');
  const heard = (frame: (typeof frames)[number] | 'top'): Promise<unknown> =>
    client.waitFor(async () => {
      const all = (await run(frame, 'heard')) as [name: string, fromid: unknown][];
      return all.some(([name]) => name === 'ReisPC') && all;
    });
  const end = ['ReisPC', null];
  expect(await heard('top')).toEqual([['RetIsSupportEyepro', windowId], end]);
  expect(await heard('own site')).toEqual([['RetIsSupportEyepro', urls[0]], end]);
  expect(await heard('other site')).toEqual([['RetIsSupportEyepro', urls[1]], end]);
  expect(await run('stranger', 'heard')).toEqual([]);
});
