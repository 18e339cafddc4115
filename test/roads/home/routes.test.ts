// Pages often change their route. Only a new document counts as a load.
import { expect, test, vi } from 'vitest';
import { type Client, startClient } from '@test/support/client';
import { homeWindow, openWindow, patience, schoolOfFile } from '@test/support/home';
import { openRoom } from '../room/openRoom';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();
school.answer('/inner', { body: '<p>inner' });
school.answer('/nothing', { status: 204 });

/** Makes all kinds of moves that do not leave the document. */
const moveAbout = `(async () => {
  const next = (target, name) => new Promise((done) => target.addEventListener(name, done, { once: true }));
  location.hash += '/lessons';
  await next(window, 'hashchange');
  history.pushState(null, '', '#/lessons/1');
  history.replaceState(null, '', '#/lessons/2');
  history.back();
  await next(window, 'popstate');
  const frame = Object.assign(document.createElement('iframe'), { src: '/inner' });
  document.body.append(frame);
  await next(frame, 'load');
  location.href = '/nothing';
  await fetch('/inner');
})()`;

async function reload(client: Client, page: number): Promise<void> {
  await client.run(page, 'window.isOld = true; location.reload()');
  await client.waitFor(() => client.run(page, '!window.isOld && document.readyState === "complete"'), patience);
}

test('the home page reports a lost network only once, even after changes of the route and reloads', async () => {
  const client = await startClient({ school });
  const { pageId } = await homeWindow(client);
  const told = `(() => {
    const { invokeMethod } = KCefClient;
    let count = 0;
    KCefClient.invokeMethod = () => count++;
    dispatchEvent(new Event('offline'));
    KCefClient.invokeMethod = invokeMethod;
    return count;
  })()`;
  for (let loads = 0; loads < 3; loads++) {
    await client.waitFor(() => client.run(pageId, told), patience);
    await client.run(pageId, moveAbout);
    expect(await client.run(pageId, told)).toBe(1);
    await reload(client, pageId);
  }
});

test('a view keeps its own key handler when it changes its route, and gets its name again after a reload', async () => {
  const { client, view } = await openRoom(school);
  const page = await view({ name: 'slides' });
  await client.run(page, 'void (document.onkeydown = window.turnPage = () => {})');
  await client.run(page, moveAbout);
  expect(await client.run(page, 'document.onkeydown === turnPage')).toBe(true);
  await reload(client, page);
  await client.waitFor(() => client.run(page, 'ZI2Dodeve.__browserViewName__ === "slides"'), patience);
});

test('a frame that has changed its route still signs its calls with its first address', async () => {
  const url = school.url('course', '/routed');
  school.answer('/routed', {
    body: `<script>
      location.hash = '#/first';
      window.signed = new Promise((done) => KCefClient.addEventListener('RetIsSupportEyepro', done));
      history.pushState(null, '', '/second');
      KCefClient.invokeMethod('IsSupportEyepro');
    </script>`,
  });
  school.answer('/around', { body: `<iframe src="${url}"></iframe>` });
  const client = await startClient({ school });
  const { pageId } = await openWindow(client, school.url('course', '/around'));
  expect(await client.run(pageId, 'frames[0].signed')).toMatchObject({ fromid: url });
});
