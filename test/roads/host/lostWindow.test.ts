/*
 * Checks that a window's end reaches the client, whether its process crashes or it is closed while
 * still being made. The browser's tabs are listed over the DevTools pipe, apart from what the host
 * itself believes. After a loss, a new window has to run a script, which shows that the host still
 * works.
 */
import { expect, test, vi } from 'vitest';
import type { HostWindow } from '@/shell';
import type { BrowserHost } from '@/shell/host';
import { openHost } from '@test/support/host';

vi.setConfig({ testTimeout: 120_000 });

const page = { hosts: ['www.school.test'] };

async function openWindow(host: BrowserHost): Promise<HostWindow> {
  const window = host.windows.create({ page });
  await window.page.load('https://www.school.test/');
  return window;
}

/** The windows that the browser still has. */
async function tabs(host: BrowserHost): Promise<string[]> {
  const { targetInfos } = await host['pipe'].send('Target.getTargets', { filter: [{ type: 'tab' }] });
  return targetInfos.map(({ targetId }) => targetId);
}

test('a window whose process has ended is closed completely, even if a listener refuses that', async () => {
  const host = await openHost();
  const window = await openWindow(host);
  // Taken before the crash, because the id is needed afterwards to see that the browser's own tab
  // is gone too.
  const [tab] = await tabs(host);
  const events: string[] = [];
  window.on('close', (event) => {
    events.push('close');
    event.preventDefault();
  });
  window.on('closed', () => events.push('closed'));
  await host.remote.crashDocument(window);
  await window.whenClosed();
  expect(events).toEqual(['close', 'closed']);
  await expect.poll(() => tabs(host)).not.toContain(tab);
  // If the window that is kept ready for the next one crashes, it is replaced without notice.
  const next = await openWindow(host);
  await host.remote.crashDocument(next);
  next.close();
  expect(await (await openWindow(host)).page.run('1 + 1')).toBe(2);
});

test.each(['Target.attachedToTarget', 'Runtime.executionContextCreated'] as const)(
  'if a person closes a window that is still being made, at its "%s", the client knows it',
  async (moment) => {
    const host = await openHost();
    const before = await tabs(host);
    // The listener has to be in place before the window is created, or the moment would pass
    // unseen. It removes itself first, so one event leads to one closing, and the comparison with
    // the earlier list picks out the new tabs.
    const off = host['pipe'].on(moment, () => {
      off();
      void tabs(host).then((present) => {
        for (const targetId of present.filter((tab) => !before.includes(tab)))
          host['pipe'].tell('Target.closeTarget', { targetId });
      });
    });
    const window = host.windows.create({ page });
    await window.whenClosed();
    expect(await (await openWindow(host)).page.run('1 + 1')).toBe(2);
  },
);
