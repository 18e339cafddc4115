/*
 * A handler in the session answers each request itself: a failure for /gone, and otherwise a small
 * page, with a header that forbids framing on two of the paths. One page then frames the paths
 * from its own host and from a foreign one, and collects the addresses whose frame reports an
 * error.
 */
import { expect, test } from 'vitest';
import { openHost } from '@test/support/host';

const refusals: Record<string, Record<string, string>> = {
  '/x-frame-options': { 'x-frame-options': 'DENY' },
  '/policy': { 'content-security-policy': "frame-ancestors 'none'" },
};

test('a frame shows an error if its page forbids framing or cannot be reached, on any host', async () => {
  const host = await openHost();
  host.session.onRequest(({ url }) => {
    const { pathname } = new URL(url);
    if (pathname === '/gone') return { fail: 'gone' };
    const headers = { 'content-type': 'text/html', ...refusals[pathname] };
    return { respond: { status: 200, headers, body: '<p>Here' } };
  });
  const { page } = host.windows.create({ page: { hosts: ['www.school.test'] } });
  await page.load('https://www.school.test/');
  const framed = ['https://www.school.test', 'https://stranger.test'].flatMap((origin) =>
    ['/page', '/gone', ...Object.keys(refusals)].map((path) => origin + path),
  );
  await page.run(`failed = [];
    for (const src of ${JSON.stringify(framed)}) {
      const onerror = () => failed.push(src);
      document.body.append(Object.assign(document.createElement('iframe'), { src, onerror }));
    }`);
  // Two origins with four paths give eight frames, and six of them must fail.
  const failures = framed.filter((url) => !url.endsWith('/page'));
  await expect.poll(() => page.run('failed.toSorted()')).toEqual(failures.toSorted());
});
