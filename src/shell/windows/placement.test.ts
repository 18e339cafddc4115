/*
 * Runs `Placement` and `Desktop` against fake browsers: each test supplies a `send` function that
 * applies changes to local variables and answers with the window's bounds. A test states the
 * client's wishes with `set` and hands over the window with `begin`. It plays the person by
 * changing the fake's bounds, and then calls `resized`, `learnPlace`, `look` or `fit`. Results are
 * mostly polled, because `begin` and `set` give nothing to await. Bounds in the fakes include the
 * border of 8, while `placement.bounds()` and the sizes given to `resized` do not, so a page of
 * 1070 belongs to a window of 1078.
 */
import type { Protocol } from 'devtools-protocol';
import { expect, it, vi } from 'vitest';
import { onLinux } from '@test/support/systems';
import type { Pipe } from '../browser/pipe';
import type { Display, Rect, WindowOptions } from '../types';
import { Desktop } from './desktop';
import { Placement } from './placement';

/** A browser on a desktop that takes its time for every change of a window's state, and more to bring one back. */
function slowDesktop(state: Protocol.Browser.WindowState, restoreMs: number) {
  // Reading the bounds passes no `bounds`, so it changes nothing. The answer shows the state
  // before any timer has run, as a slow desktop would.
  const send = async (_method: string, { bounds }: { bounds?: Protocol.Browser.Bounds }) => {
    const wanted = bounds?.windowState;
    // `Desktop.put` swallows this error, so a command that comes too early is simply lost. A size
    // without a state is refused as well.
    if (bounds && wanted !== 'normal' && state === 'minimized') throw new Error('restore it to normal state first');
    // The delay depends on the state at the time of the command: `restoreMs` out of minimised, 50
    // ms otherwise.
    if (wanted) setTimeout(() => (state = wanted), state === 'minimized' ? restoreMs : 50);
    return { bounds: { windowState: state } };
  };
  return { pipe: { send } as unknown as Pipe, state: () => state };
}

const display = { size: { width: 1280, height: 800 }, workArea: { x: 0, y: 0, width: 1280, height: 800 } };

const placed = (pipe: Pipe, options: WindowOptions = {}): Placement =>
  new Placement(new Desktop(pipe, () => display), options, () => {});

// Both delays are shorter than the 20 s and 5 s that `Desktop` waits by default.
it.each([50, 3500])(
  'maximises a window that has waited minimised, though the desktop brings it back only after %i ms',
  async (ms) => {
    const { pipe, state } = slowDesktop('minimized', ms);
    const placement = placed(pipe);
    // The wish comes before there is a window, so `begin` has to lead to its being carried out.
    placement.set({ maximized: true });
    placement.begin({ windowId: 1, targetId: '', state: 'minimized' });
    // The poll needs a limit of its own, because the usual one of a second would end before a
    // delay of 3500 ms.
    await expect.poll(state, { timeout: ms + 4000 }).toBe('maximized');
  },
);

it('does not take a window that is still to be maximised for one that the person has made small', async () => {
  const desktop = slowDesktop('minimized', 50);
  const send = async (method: 'Browser.setWindowBounds', change: { bounds?: Protocol.Browser.Bounds }) => {
    // The page reports the size that the window has in between.
    if (change.bounds?.windowState === 'maximized') setTimeout(() => void placement.resized(1024, 768), 20);
    // The fake becomes maximised 50 ms after this command, so the report at 20 ms meets a window
    // that still counts as normal.
    return desktop.pipe.send(method, change as Protocol.Browser.SetWindowBoundsRequest);
  };
  const placement = placed({ send } as unknown as Pipe);
  placement.set({ maximized: true });
  placement.begin({ windowId: 1, targetId: '', state: 'minimized' });
  await expect.poll(desktop.state).toBe('maximized');
  // The state alone would not show the mistake: the report could clear the wish while the desktop
  // still maximises the window.
  expect(placement.maximized).toBe(true);
});

it('knows the size of a window that has grown since the client asked for it', async () => {
  const { pipe } = slowDesktop('fullscreen', 0);
  const placement = placed(pipe, { fullscreen: true });
  placement.set({ maximized: true });
  // On a busy machine, the answer and a later report arrive together.
  const answered = placement.measure(async () => [1272, 762]);
  // This report comes after `measure` has begun but before its answer is awaited. The older 1272
  // by 762 must not replace it.
  await placement.resized(1280, 800);
  await answered;
  expect(placement.contentSize()).toEqual([1280, 800]);
});

it('gives a window that comes back maximised its size only once the desktop has made it small', async () => {
  let state: Protocol.Browser.WindowState = 'minimized';
  let width = 1280;
  const send = async (_method: string, { bounds }: { bounds?: Protocol.Browser.Bounds }) => {
    // The first 'normal' only brings the window back maximised, and a second one makes it small.
    // The state is read when the timer fires, not when the command comes.
    if (bounds?.windowState === 'normal')
      setTimeout(() => (state = state === 'minimized' ? 'maximized' : 'normal'), 50);
    // The desktop ignores a size that comes earlier.
    if (bounds?.width && state === 'normal') width = bounds.width;
    return { bounds: { windowState: state } };
  };
  const pipe = { send } as unknown as Pipe;
  const placement = placed(pipe, { width: 300, height: 600 });
  placement.begin({ windowId: 1, targetId: '', state: 'minimized', wasMaximized: true });
  // 308 is the wanted 300 plus the border of 8. A size sent before the second change has taken
  // effect is dropped, and the width would stay 1280.
  await expect.poll(() => width).toBe(308);
});

it.each(['as soon as it is back', 'when it gets its size'])(
  'leaves a window maximised that the person maximises %s',
  async (moment) => {
    const bounds: Protocol.Browser.Bounds = { windowState: 'minimized', width: 1078, height: 688 };
    const maximise = (): void => void Object.assign(bounds, { windowState: 'maximized', width: 1280, height: 800 });
    const send = async (_method: string, { bounds: change }: { bounds?: Protocol.Browser.Bounds }) => {
      // This must be worked out before the change is applied, which overwrites the state it looks
      // at.
      const isBack = bounds.windowState === 'minimized' && change?.windowState === 'normal';
      // A maximised window ignores a change without a state, so a size that arrives late does not
      // make it small.
      if (bounds.windowState !== 'maximized' || change?.windowState) Object.assign(bounds, change);
      if (moment.startsWith('as') ? isBack : change?.width) {
        maximise();
        // The page reports 1280 by 800 less the border. Nothing awaits this, so the report
        // overlaps with the command that is still being answered.
        void placement.resized(1272, 792);
      }
      return { bounds: { ...bounds } };
    };
    const placement = placed({ send } as unknown as Pipe);
    placement.begin({ windowId: 1, targetId: '', state: 'minimized' });
    await expect.poll(() => placement.maximized).toBe(true);
    placement.center();
    // That nothing happens cannot be polled for. The pause gives a wrong command from `center`
    // time to arrive.
    await new Promise((done) => setTimeout(done, 50));
    expect(bounds).toMatchObject({ windowState: 'maximized', width: 1280 });
  },
);

it('keeps the size of a window whose border comes back later than the window', async () => {
  const bounds: Protocol.Browser.Bounds = { windowState: 'minimized', left: 105, top: 60, width: 1078, height: 688 };
  // Each step strays from the true place by the border or half of it: 109 is 105 + 4, 1070 is 1078
  // - 8, and 1086 is 1078 + 8. Taking any of them for the person's wish would make the window
  // drift or change its size.
  const steps = [
    { left: 109, top: 64, width: 1078, height: 688 },
    { left: 109, top: 64, width: 1070, height: 680 },
    { left: 101, top: 56, width: 1086, height: 696 },
  ];
  const send = async (_method: string, { bounds: change }: { bounds?: Protocol.Browser.Bounds }) => {
    Object.assign(bounds, change);
    return { bounds: { ...bounds } };
  };
  const placement = placed({ send } as unknown as Pipe);
  placement.begin({ windowId: 1, targetId: '', state: 'minimized' });
  await placement.learnPlace();
  for (const step of steps) {
    Object.assign(bounds, step);
    // The size is reported before the place is read, so each step is first seen as a mere change
    // of size.
    await placement.resized(step.width - 8, step.height - 8);
    await placement.learnPlace();
  }
  expect(bounds).toMatchObject({ left: 105, top: 60, width: 1078, height: 688 });
  expect(placement.bounds()).toEqual({ x: 105, y: 60, width: 1070, height: 680 });
});

// Answers to reads count as well as those to changes, so the numbers put the person's action at
// different points of the window's return.
it.each([2, 3, 4])('leaves a window minimised that the person minimises after answer %i', async (last) => {
  const bounds: Protocol.Browser.Bounds = { windowState: 'minimized', left: 105, top: 60, width: 1078, height: 688 };
  let answers = 0;
  const send = async (_method: string, { bounds: change }: { bounds?: Protocol.Browser.Bounds }) => {
    // A new size alone brings a minimised window back, too.
    Object.assign(bounds, change && { windowState: 'normal', ...change });
    // The answer is copied before the person acts, so the caller receives a state that is already
    // out of date.
    const answer = { bounds: { ...bounds } };
    if (++answers === last) {
      bounds.windowState = 'minimized';
      void placement.look();
    }
    return answer;
  };
  const placement = placed({ send } as unknown as Pipe);
  placement.begin({ windowId: 1, targetId: '', state: 'minimized' });
  // The window begins minimised, so the checks below could pass before anything has happened.
  // Waiting for a further answer rules that out.
  await expect.poll(() => answers).toBeGreaterThan(last);
  await expect.poll(() => placement.minimized).toBe(true);
  expect(bounds.windowState).toBe('minimized');
});

/** Opens a window that a person can change by `byPerson`. `bounds` shows what the client makes of it. */
async function shownWindow(options: WindowOptions, displayOf: Desktop['display'] = () => display) {
  // Empty at first, so that the first state or width in it must come from the client.
  const bounds: Protocol.Browser.Bounds = {};
  const send = async (_method: string, { bounds: change }: { bounds?: Protocol.Browser.Bounds }) => {
    Object.assign(bounds, change);
    return { bounds: { ...bounds } };
  };
  const placement = new Placement(new Desktop({ send } as unknown as Pipe, displayOf), options, () => {});
  placement.begin({ windowId: 1, targetId: '', state: 'normal' });
  await expect.poll(() => bounds.windowState ?? bounds.width).toBeTruthy();
  // A window that was given only a size has no state yet. One that was sent to full screen or
  // maximised keeps that state.
  bounds.windowState ??= 'normal';
  const byPerson = async (change: Protocol.Browser.Bounds): Promise<void> => {
    Object.assign(bounds, change);
    await placement.resized(bounds.width! - 8, bounds.height! - 8);
  };
  return { placement, bounds, byPerson };
}

it('returns to a full screen that the client has asked for, whoever ends it', async () => {
  const { bounds, byPerson } = await shownWindow({ fullscreen: true });
  // The same window goes through both cases, so the second also shows that the wish survives a
  // first return.
  for (const [windowState, width] of [
    ['normal', 600],
    ['maximized', 1280],
  ] as const) {
    await byPerson({ windowState, width, height: 400 });
    await expect.poll(() => bounds.windowState).toBe('fullscreen');
  }
});

// The smallest size of 600 by 400 makes bounds of 608 by 408. The corner that was not drawn must
// stay: in the second case the right edge is 500 + 308 = 808 and the lower one 350 + 208 = 558,
// which gives x = 808 - 608 = 200 and y = 558 - 408 = 150.
it.each<[by: string, drawn: Rect, back: Rect]>([
  ['right lower', { x: 100, y: 50, width: 308, height: 208 }, { x: 100, y: 50, width: 608, height: 408 }],
  ['left upper', { x: 500, y: 350, width: 308, height: 208 }, { x: 200, y: 150, width: 608, height: 408 }],
])('gives a window that is drawn too small by its %s corner its smallest size again', async (_, drawn, back) => {
  const options = { x: 100, y: 50, width: 700, height: 500, minWidth: 600, minHeight: 400 };
  const { bounds, byPerson } = await shownWindow(options);
  const asBounds = ({ x: left, y: top, width, height }: Rect) => ({ left, top, width, height });
  await byPerson(asBounds(drawn));
  // The client waits until the person has let the window go.
  expect(bounds).toMatchObject(asBounds(drawn));
  await expect.poll(() => bounds).toMatchObject(asBounds(back));
});

it('lets a window go only when its last place has arrived, which the next one would otherwise get', async () => {
  const { pipe } = slowDesktop('normal', 0);
  const placement = placed(pipe, { show: false });
  let arrived = (): void => {};
  placement.begin({ windowId: 1, targetId: '', state: 'normal', lay: () => new Promise((done) => (arrived = done)) });
  const letGo = vi.fn();
  // Awaiting `letGo` here would block the test, since it may resolve only after `arrived` is
  // called below.
  void placement.letGo().then(letGo);
  await new Promise((done) => setTimeout(done, 100));
  expect(letGo).not.toHaveBeenCalled();
  arrived();
  await expect.poll(() => letGo.mock.calls.length).toBe(1);
});

it('brings a hidden window back only when its last place has arrived, which would make a maximised one small', async () => {
  const { pipe, state } = slowDesktop('normal', 0);
  const placement = placed(pipe, { show: false });
  let arrived = (): void => {};
  const lay = vi.fn(() => new Promise<void>((done) => (arrived = done)));
  placement.begin({ windowId: 1, targetId: '', state: 'normal', lay });
  // `arrived` does nothing until `lay` has been called, and the wish below must come while the
  // place is still under way.
  await expect.poll(() => lay.mock.calls.length).toBe(1);
  placement.set({ visible: true, maximized: true });
  await new Promise((done) => setTimeout(done, 200));
  // The hidden window was minimised after 50 ms. 200 ms would be enough for a premature return to
  // show.
  expect(state()).toBe('minimized');
  arrived();
  await expect.poll(state).toBe('maximized');
});

/** A display of this size that begins at this distance from the left. */
const screen = (width: number, height: number, x = 0): Pick<Display, 'size' | 'workArea'> => ({
  size: { width, height },
  workArea: { x, y: 0, width, height },
});

/**
 * The smallest size equals the wanted one, so only a screen that is too small can shrink this
 * window.
 */
const homeWindow = { width: 1070, height: 680, minWidth: 1070, minHeight: 680 };

it('is never larger than its screen, and stays within reach when that changes', async () => {
  let present = screen(1920, 1080);
  const { placement, bounds } = await shownWindow(homeWindow, () => present);
  const on = async (width: number, height: number): Promise<Rect> => {
    present = screen(width, height);
    await placement.fit();
    return placement.bounds();
  };
  // Centred without regard to the border: (1920 - 1070) / 2 = 425 and (1080 - 680) / 2 = 200.
  expect(placement.bounds()).toEqual({ x: 425, y: 200, width: 1070, height: 680 });
  // Moved only as far as needed: 1366 - 1070 - 8 = 288 and 768 - 680 - 8 = 80.
  expect(await on(1366, 768)).toEqual({ x: 288, y: 80, width: 1070, height: 680 });
  // Without this wait, a late command could overwrite the place that the person chooses next.
  await expect.poll(() => bounds.left).toBe(288);
  // The person moves the window, of which the browser does not tell.
  bounds.left = 100;
  expect(await on(1360, 768)).toEqual({ x: 100, y: 80, width: 1070, height: 680 });
  // Here the screen wins over the smallest size: 1024 - 8 = 1016 and 600 - 8 = 592. On the larger
  // screen the window grows back, but stays in the corner.
  expect(await on(1024, 600)).toEqual({ x: 0, y: 0, width: 1016, height: 592 });
  expect(await on(1920, 1080)).toEqual({ x: 0, y: 0, width: 1070, height: 680 });
});

// The second screen is the exact limit: 1070 + 8 = 1078 and 680 + 8 = 688. The first leaves only
// 911 - 8 = 903 of the 1070 needed.
it.each([
  ['maximised where its smallest size does not fit', screen(911, 492), 'maximized'],
  ['with its own size where that fits', screen(1078, 688), 'normal'],
])('opens %s', async (_, present, state) => {
  const { bounds } = await shownWindow(homeWindow, () => present);
  expect(bounds.windowState).toBe(state);
});

it('opens on the display where the person works, and stays on the one to which the person has taken it', async () => {
  const [left, right] = [screen(1366, 768), screen(1280, 800, 1366)];
  const { placement, bounds } = await shownWindow(homeWindow, (place) =>
    place ? (place.x + place.width / 2 < 1366 ? left : right) : right,
  );
  const centred = { left: 1366 + 105, top: 60 };
  expect(bounds).toMatchObject(centred);
  bounds.left = 100;
  await placement.learnPlace();
  placement.center();
  // The middle of the window, 100 + 535, lies left of 1366, so it is centred on the left display:
  // (1366 - 1070) / 2 = 148 and (768 - 680) / 2 = 44.
  await expect.poll(() => bounds).toMatchObject({ left: 148, top: 44 });
  placement.set({ maximized: true });
  await expect.poll(() => bounds.windowState).toBe('maximized');
  // The maximised window is taken to the right display, while its own place from before, 148, lies
  // on the left one.
  Object.assign(bounds, { left: 1366, top: 0, width: 1280, height: 800 });
  await placement.learnPlace();
  placement.set({ maximized: false });
  // The window is centred anew at 1366 + 105 = 1471. Merely pushing the old place into the right
  // display would give 1366.
  await expect.poll(() => bounds).toMatchObject({ windowState: 'normal', ...centred, width: 1078 });
});

onLinux('fills the screen, stays small and gets out of sight without a window manager, too', async () => {
  let present = screen(1280, 800);
  const bounds: Protocol.Browser.Bounds = { windowState: 'normal' };
  const send = async (_method: string, { bounds: change }: { bounds?: Protocol.Browser.Bounds }) => {
    // Places and sizes take effect, but the state stays normal whatever is asked, as nobody is
    // there to change it.
    Object.assign(bounds, change, { windowState: 'normal' });
    return { bounds: { ...bounds } };
  };
  // The 100 ms replace the usual 5 s after which `Desktop` concludes that no window manager runs.
  const placement = new Placement(new Desktop({ send } as unknown as Pipe, () => present, 100), homeWindow, () => {});
  const expectPlace = (left: number, top: number, width: number, height: number): Promise<void> =>
    expect.poll(() => bounds).toMatchObject({ left, top, width, height });
  placement.begin({ windowId: 1, targetId: '', state: 'normal' });
  await expectPlace(105, 60, 1078, 688);
  // The border lies outside of the screen.
  const whole = [-4, -4, 1288, 808] as const;
  placement.set({ maximized: true });
  await expectPlace(...whole);
  await placement.resized(1280, 800);
  // The browser still calls the window normal, so this can only come from what `Placement` itself
  // remembers.
  expect(placement.maximized).toBe(true);
  placement.set({ maximized: false });
  await expectPlace(105, 60, 1078, 688);
  placement.set({ fullscreen: true });
  await expectPlace(...whole);
  present = screen(1100, 700);
  await placement.fit();
  await expectPlace(-4, -4, 1108, 708);
  placement.set({ fullscreen: false, visible: false });
  // Hidden here means that the right edge lies at or beyond the left edge of the screen.
  await expect.poll(() => bounds.left! + bounds.width!).toBeLessThanOrEqual(0);
  // Without a task bar, the person could never bring back a minimised window.
  placement.set({ visible: true, minimized: true });
  await expect.poll(() => placement.minimized).toBe(false);
  // The old place 105, 60 is pushed into the smaller screen, not centred: 1100 - 1070 - 8 = 22 and
  // 700 - 680 - 8 = 12, where centring alone would give 15 and 10.
  await expectPlace(22, 12, 1078, 688);
});
