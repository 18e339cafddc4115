import type { Protocol } from 'devtools-protocol';
import { expect, it } from 'vitest';
import type { Pipe } from '../browser/pipe';
import { Placement } from './placement';

/** A browser on a desktop that takes its time for every change of a window's state. */
function slowDesktop(state: Protocol.Browser.WindowState) {
  const send = async (_method: string, { bounds }: { bounds?: Protocol.Browser.Bounds }) => {
    const wanted = bounds?.windowState;
    if (bounds && wanted !== 'normal' && state === 'minimized') throw new Error('restore it to normal state first');
    if (wanted) setTimeout(() => (state = wanted), 50);
    return { bounds: { windowState: state } };
  };
  return { pipe: { send } as unknown as Pipe, state: () => state };
}

it('maximises a window that has waited minimised, once the desktop has brought it back', async () => {
  const { pipe, state } = slowDesktop('minimized');
  const area = { x: 0, y: 0, width: 1280, height: 800 };
  const placement = new Placement(
    pipe,
    {},
    () => area,
    () => {},
  );
  placement.set({ maximized: true });
  placement.begin({ windowId: 1, targetId: '', state: 'minimized' });
  await expect.poll(state, { timeout: 4000 }).toBe('maximized');
});
