// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { agentConfig, startApm } from './apm';

/**
 * The pattern for `_vc/` must skip `_vcname/` and find 500, and the id keeps its `|0` suffix.
 */
const APP = 'Android korvani_cuid/AB12|0 korvani_vcname/4.2.10 korvani_vc/500';

afterEach(() => void vi.unstubAllGlobals());

// In the second case the folder is `shop`, and the file name loses `-1a2b3c4d` and
// `-hycache.html`, which leaves `my-cart`.
test.each([
  ['/home', undefined, '/home'],
  ['/static/hy/shop/my-cart-1a2b3c4d-hycache.html', undefined, 'krv://shop/page/my-cart'],
  ['/home', 'own', 'own'],
  ['/home', (pid: string) => `${pid}/v2`, '/home/v2'],
])('the id of %s with %s', (path, own, pid) => {
  vi.stubGlobal('apm_pid', own);
  expect(agentConfig(path).pid).toBe(pid);
});

test('the agent is off in headless browsers and if disabled; else it reports errors without messages', () => {
  const sendBeacon = vi.fn<(url: string, body: string) => void>();
  vi.stubGlobal(
    'PerformanceObserver',
    class {
      /**
       * The agent creates the observer before it listens for errors. If that threw, startApm would
       * only log it, and no error would be reported.
       */
      observe = vi.fn();
    },
  );
  // Only the third round may add an error listener, so the single event below must send exactly
  // one beacon.
  for (const [userAgent, isOff] of [
    ['HEADLESS', false],
    [APP, true],
    [APP, false],
  ]) {
    vi.stubGlobal('navigator', { userAgent, sendBeacon });
    vi.stubGlobal('apm_disable', isOff);
    startApm();
  }
  // With no `colno` given, the column is 0, and the query is cut from the file name: `a.js:3:0`.
  window.dispatchEvent(new ErrorEvent('error', { message: '13800001234', filename: 'a.js?token=1', lineno: 3 }));
  expect(sendBeacon).toHaveBeenCalledOnce();
  expect(sendBeacon.mock.calls[0][1]).not.toMatch(/13800001234|token/);
  expect(JSON.parse(sendBeacon.mock.calls[0][1])).toMatchObject({
    userId: 'AB12|0',
    context: { hy_app: 'korvani', hy_vcname: '4.2.10', hy_vc: '500', hy_os: 'android' },
    detail: { place: 'a.js:3:0' },
  });
});
