/*
 * Checks that locking and unlocking of the screen is reported through the browser's idle state.
 * The test starts the watch, finds the browser target whose address ends in #unlocked, attaches to
 * it over the DevTools pipe and overrides its idle state.
 */
import { expect, test, vi } from 'vitest';
import { openHost } from '@test/support/host';

test('where there is no login service, the browser tells when the screen is locked and unlocked', async () => {
  const host = await openHost();
  const told: string[] = [];
  for (const event of ['lock-screen', 'unlock-screen'] as const) host.power.on(event, () => told.push(event));
  // The faked platform covers the call to watch alone; the window is created under the real one
  // again.
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin');
  host.power.watch(true);
  system.mockRestore();
  host.windows.create();
  const pipe = host['pipe'];
  const watching = async () => {
    const { targetInfos } = await pipe.send('Target.getTargets', { filter: [{ type: 'other' }] });
    return targetInfos.find(({ url }) => url.endsWith('#unlocked'))?.targetId;
  };
  const targetId = await vi.waitFor(async () => (await watching()) ?? Promise.reject(new Error('not yet')), 30_000);
  const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
  for (const isScreenUnlocked of [false, true]) {
    await pipe.send('Emulation.setIdleOverride', { isUserActive: true, isScreenUnlocked }, sessionId);
    // Each event is awaited before the next override, so that two quick changes cannot merge into
    // none.
    await expect.poll(() => told.at(-1)).toBe(isScreenUnlocked ? 'unlock-screen' : 'lock-screen');
  }
  expect(told).toEqual(['lock-screen', 'unlock-screen']);
});
