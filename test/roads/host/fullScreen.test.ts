import { setTimeout as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import type { HostPage, HostWindow } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import { hasDisplay, openDisplayHere } from '@test/support/display';
import { openHost } from '@test/support/host';

vi.setConfig({ testTimeout: 180_000 });

const SCHOOL = 'https://www.school.test/';
const page = { hosts: ['www.school.test'] };

/** Clicks into the window before its page asks, since only a page that has the keyboard gets the full screen. */
async function ask(host: BrowserHost, window: HostWindow, asking = window.page): Promise<void> {
  await host.remote.mouse(window, 50, 50);
  await asking.run('document.documentElement.requestFullscreen()', { userGesture: true });
}

/** Waits until the window and its page are or are not in full screen, as given, and the page has this width. */
const expectState = (window: HostWindow, ...state: [window: boolean, page: boolean, width: number]): Promise<void> =>
  expect
    .poll(async () => {
      const inPage = (await window.page.run('[document.fullscreenElement !== null, innerWidth]')) as unknown[];
      return [window.isFullScreen(), ...inPage];
    })
    .toEqual(state);

function eventsOf(heard: HostPage): string[] {
  const events: string[] = [];
  for (const name of ['enter', 'leave'] as const) heard.on(`${name}-fullscreen`, () => events.push(name));
  return events;
}

async function openWindow(host: BrowserHost): Promise<HostWindow> {
  const window = host.windows.create({ width: 600, height: 400, page });
  await window.page.load(SCHOOL);
  return window;
}

test.each(hasDisplay ? ['headless', 'on a display'] : ['headless'])(
  '%s, a page enters and leaves the full screen, and its window is as before',
  async (where) => {
    const display = where === 'headless' ? undefined : await openDisplayHere();
    const host = await openHost({}, { headless: !display });
    const window = await openWindow(host);
    const whole = host.displays.primary().size.width;
    const events = eventsOf(window.page);
    const enter = async (): Promise<void> => {
      await ask(host, window);
      await expect.poll(() => events.splice(0)).toEqual(['enter']);
      await expectState(window, true, true, whole);
    };
    const left = (): Promise<void> => expect.poll(() => events.splice(0)).toEqual(['leave']);
    const escape = (): unknown =>
      display ? display.press('Escape') : host.remote.press(host.remote.page(window.page.id), 'Escape');

    const ways = [
      () => window.page.run('document.exitFullscreen()'),
      escape,
      () => window.page.load(`${SCHOOL}next`),
      () => window.setFullScreen(false),
      async () => {
        window.hide();
        await expect.poll(() => window.page.run('document.hidden')).toBe(true);
        window.show();
      },
    ];
    for (const leave of ways) {
      await enter();
      await leave();
      await left();
      await expectState(window, false, false, 600);
    }

    // A window that was maximised before stays maximised.
    window.maximize();
    await expectState(window, false, false, whole);
    for (const isFull of [false, true]) {
      if (isFull) {
        window.setFullScreen(true);
        // While the browser is still enlarging the window, it does not report that a page asks for full screen.
        const windowId = window.nativeHandle().readInt32LE();
        const state = async () => (await host['pipe'].send('Browser.getWindowBounds', { windowId })).bounds.windowState;
        await expect.poll(state).toBe('fullscreen');
      }
      await enter();
      await escape();
      await left();
      await expectState(window, isFull, false, whole);
      expect(window.isMaximized()).toBe(true);
    }
    window.unmaximize();
    await expectState(window, false, false, 600);

    // The next window reuses this one's window in the browser, but must not be in full screen.
    await enter();
    const handle = window.nativeHandle();
    window.close();
    await window.whenClosed();
    const next = await vi.waitUntil(
      async () => {
        const other = await openWindow(host);
        if (other.nativeHandle().equals(handle)) return other;
      },
      { timeout: 60_000 },
    );
    await expectState(next, false, false, 600);

    // The client may end the full screen before it has been told that it began.
    for (const width of [600, whole]) {
      if (width === whole) next.maximize();
      await expectState(next, false, false, width);
      for (let round = 0; round < 5; round++) {
        await ask(host, next);
        next.endPageFullScreen();
        await expectState(next, false, false, width);
        // The browser may still be busy with this full screen, and would then refuse the next one or mix them up.
        await pause(500);
      }
    }
  },
);

test('a view can use the full screen while it is visible; pages and frames of other hosts never can', async () => {
  const asking = '<script>onmessage = () => document.documentElement.requestFullscreen().catch(() => {})</script>';
  const ELSEWHERE = 'https://www.elsewhere.test';
  const host = await openHost({
    [SCHOOL]: `<iframe allow="fullscreen" src="${ELSEWHERE}/"></iframe>`,
    [`${ELSEWHERE}/`]: asking,
  });
  const window = await openWindow(host);
  const own = eventsOf(window.page);
  const view = window.createView({ ...page, bounds: { x: 0, y: 0, width: 100, height: 100 } });
  const events = eventsOf(view.page);
  window.attach(view);
  await view.page.load(ELSEWHERE);
  // The browser does not tell a page about a refusal.
  const expectRefused = async (asker: HostPage, code: string): Promise<void> => {
    const after = `${code}; new Promise((done) => setTimeout(() => done(document.fullscreenElement !== null), 1000))`;
    expect([await asker.run(after, { userGesture: true }), window.isFullScreen()]).toEqual([false, false]);
  };
  const itself = 'document.documentElement.requestFullscreen().catch(() => {})';
  await expectRefused(view.page, itself);
  await expectRefused(
    window.page,
    `frames[0].postMessage('', { targetOrigin: '${ELSEWHERE}', delegate: 'fullscreen' })`,
  );

  for (const end of [() => window.detach(view), () => view.destroy()]) {
    window.attach(view);
    await view.page.load(SCHOOL);
    await ask(host, window, view.page);
    await expect.poll(() => events.splice(0)).toEqual(['enter']);
    expect(window.isFullScreen()).toBe(true);
    end();
    await expect.poll(() => events.splice(0)).toEqual(['leave']);
    await expectState(window, false, false, 600);
    if (!view.page.isDestroyed()) await expectRefused(view.page, itself);
  }
  expect(own).toEqual([]);
});

test.skipIf(!hasDisplay)(
  'a game in a view has the keyboard in full screen, and only its own place afterwards',
  async () => {
    // Nothing on this desktop is kept free, so a maximised window has the same size as in full screen.
    const display = await openDisplayHere();
    const game = `<button style="position: fixed; inset: 0" onclick="document.documentElement.requestFullscreen()">`;
    const host = await openHost({ [SCHOOL]: game }, { headless: false });
    const window = host.windows.create({ page });
    await window.page.load(`${SCHOOL}class`);
    window.maximize();
    await expectState(window, false, false, 1280);
    const view = window.createView({ ...page, bounds: { x: 100, y: 100, width: 300, height: 200 } });
    window.attach(view);
    await view.page.load(SCHOOL);
    const events = eventsOf(view.page);
    const enter = async (): Promise<void> => {
      // The browser may still be busy with the last full screen, and then refuses the next one.
      const click = async (): Promise<string[]> => {
        display.click(250, 200);
        await pause(500);
        return events.splice(0);
      };
      await expect.poll(click).toEqual(['enter']);
    };
    const ways: (() => unknown)[] = [() => display.press('Escape'), () => view.page.run('document.exitFullscreen()')];
    for (const leave of ways) {
      await enter();
      await expect.poll(() => view.page.run('[innerWidth, document.hasFocus()]')).toEqual([1280, true]);
      await leave();
      await expect.poll(() => events.splice(0)).toEqual(['leave']);
      await expect.poll(() => view.page.run('innerWidth')).toBe(300);
      expect(window.isMaximized()).toBe(true);
    }

    // The game waits for the answer to its question, which must not lie behind it.
    await enter();
    const answer = view.page.run('prompt("", "1")');
    await expect.poll(() => window.ask('find', '取消')).not.toBeNull();
    await expect.poll(() => window.ask('size')).toEqual([1280, 800]);
    let isAnswered = false;
    void answer.then(() => (isAnswered = true));
    await vi.waitUntil(() => {
      display.press('Return');
      return isAnswered;
    });
    expect(await answer).toBe('1');
  },
);
