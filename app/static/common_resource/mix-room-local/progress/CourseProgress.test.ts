// @vitest-environment jsdom
// Tests the bar with a fake player that notes its calls and reports when the test says so.
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { createApp, h } from 'vue';
// Each test loads the page anew. These imports compile it beforehand, which takes too long for the first test.
import '../player/PlayerArea.vue';
import './CourseProgress.vue';

const KEY = '1-2-7';
const LENGTH = 200;
const COMPLETED = 5;

class Player {
  static all: Player[] = [];
  static setUp: Promise<void> | undefined;
  private listeners = new Map<string, () => void>();
  status = 0;
  position = 0;
  volume = 100;
  speed = 1;
  seeks: number[] = [];
  isReleased = false;

  constructor() {
    Player.all.push(this);
  }

  on = (name: string, listener: () => void) => this.listeners.set(name, listener);
  tell = (...names: string[]) => names.forEach((name) => this.listeners.get(name)?.());
  setupPlayerSdk = () => Player.setUp;
  distributePlayer = () => 1;
  prepareAndPlay = () => Object.assign(this, { status: 1, position: 0 });
  resume = () => (this.status = 3);
  pause = () => (this.status = this.status === 6 ? 6 : 4);
  setVol = (_id: number, volume: number) => (this.volume = volume);
  setPlaySpeed = (_id: number, speed: number) => (this.speed = speed);
  getStatus = () => this.status;
  getDuration = () => LENGTH;
  getCurrentPosition = () => this.position;
  destroy = () => (this.isReleased = true);
  cleanupPlayerSdk = this.destroy;

  seekTo(_id: number, position: number): void {
    this.seeks.push((this.position = position));
    setTimeout(() => this.tell('onSeekCompleted'), 10);
  }
}

const player = (): Player => Player.all.at(-1)!;
const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const find = (selector: string) => document.querySelector<HTMLElement>(selector)!;
const labelled = (label: string) => find(`[aria-label=${label}]`);
const button = (text: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent.includes(text))!;
const shown = () => find('time').textContent.split(' / ')[0];
const mouse = (on: EventTarget, type: string, clientX = 0, clientY = 0) =>
  on.dispatchEvent(new PointerEvent(type, { clientX, clientY, isPrimary: true, bubbles: !/enter|leave/.test(type) }));

async function press(key: string, ms = 50): Promise<void> {
  document.dispatchEvent(new KeyboardEvent('keydown', { key }));
  await wait(ms);
  document.dispatchEvent(new KeyboardEvent('keyup', { key }));
  await wait(20);
}

async function firstPicture(): Promise<void> {
  player().status = 3;
  player().tell('onPrepared', 'onFirstVideo');
  await wait(20);
}

async function enter({
  saved = '100',
  showSpeed = 1,
  plays = true,
  tellsOfLock = true,
  ...record
}: {
  saved?: string;
  showSpeed?: unknown;
  plays?: boolean;
  tellsOfLock?: boolean;
  playProgress?: number;
  playPosition?: number;
} = {}) {
  const client = {
    shares: [] as number[],
    positions: [] as number[],
    exits: 0,
    systemVolume: 50,
    lock: (_isLocked: boolean) => {},
  };
  const courseware = { styleConf: JSON.stringify({ speed_switch: { show_switch: showSpeed } }) };
  vi.stubGlobal('ZI2Dodeve', {
    extInfo: {
      id: '9',
      ...record,
      extInfo: { courseId: 1, lessonId: 2, uid: 7, mixRoomPlayBackData: { courseware } },
    },
    KRVPLAYER: { KrvMediaPlayer: Player },
    system: {
      systemLock: (listener: typeof client.lock) => (tellsOfLock ? (client.lock = listener) : expect.fail()),
      getVolume: async () => ({ data: client.systemVolume }),
    },
    invokeMethod: {
      exitClassRoom: async () => client.exits++,
      async executeMethod(name: string, { playProgress, playPosition }: Record<string, number>) {
        if (name === 'getDecodeM3U8Path') return '/lesson.m3u8';
        client.shares.push(playProgress);
        client.positions.push(playPosition);
      },
    },
  });
  localStorage.setItem(KEY, saved);
  vi.resetModules();
  const [{ default: CourseProgress }, { default: PlayerArea }, { exitClassRoom }, { roomBus }] = await Promise.all([
    import('./CourseProgress.vue'),
    import('../player/PlayerArea.vue'),
    import('../page'),
    import('../roomBus'),
  ]);
  vi.useFakeTimers();
  const app = createApp(() => [h(PlayerArea), h(CourseProgress)]);
  app.mount(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => app.unmount());
  await wait(0);
  if (plays) await firstPicture();
  return Object.assign(client, { exitClassRoom, roomBus });
}

beforeEach(() => {
  Player.all = [];
  Player.setUp = undefined;
  document.body.replaceChildren();
  for (const level of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  // The bar is one pixel wide for each second, and the volume's slider ends at 100.
  const place = { left: 0, width: LENGTH, bottom: 100 } as DOMRect;
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(place);
});

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test.for([
  ['100', 'ArrowRight', 900, 110],
  ['100', 'ArrowLeft', 50, 90],
  ['100', 'ArrowRight', 1700, 108],
  ['195', 'ArrowRight', 50, 200],
  ['1', 'ArrowLeft', 1500, 0],
] as const)('from second %s, %s for %i ms leads to %i', async ([saved, key, ms, position]) => {
  await enter({ saved });
  await press(key, ms);
  expect(player().seeks).toEqual([Number(saved), position]);
  expect(find('output')).toBeNull();
});

test('a drag only goes back; a click may go forward, once in a burst; either plays a paused lesson on', async () => {
  await enter();
  await press(' ');
  await press(' ');
  expect(player().status).toBe(4);
  mouse(find('[data-type=seek]'), 'pointerdown', 100);
  for (const x of [150, -20, 60, 80]) mouse(document, 'pointermove', x);
  await press('ArrowRight');
  expect(find('output').textContent).toContain('01:00 / 03:20');
  mouse(document, 'pointerup');
  await wait(400);
  expect(player().status).toBe(3);

  mouse(find('.seek-line'), 'click', 160);
  await wait(300);
  mouse(find('.seek-line'), 'click', 20);
  await wait(2000);
  expect(player().seeks).toEqual([100, 60, 160]);
});

test('the counter follows the player, a lock pauses, and the end begins again and counts as all', async () => {
  const room = await enter();
  room.lock(true);
  expect(player().status).toBe(4);
  room.lock(false);
  player().position = 125.9;
  await wait(1000);
  expect(shown()).toBe('02:05');
  player().position = LENGTH;
  await wait(1100);
  expect([shown(), player().status]).toEqual(['00:00', 3]);
  room.exitClassRoom();
  expect([room.shares, localStorage.getItem(KEY), player().isReleased]).toEqual([[100], '0', true]);
});

test('leaving saves the share rounded up, also when the storage fails', async () => {
  const room = await enter();
  player().position = 80.4;
  await wait(1100);
  vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new Error('full');
  });
  room.exitClassRoom();
  expect([room.shares, room.exits, player().isReleased]).toEqual([[41], 1, true]);
});

test.for([
  { playProgress: 40, seconds: [120], shares: [60] },
  // Once watched to its end, the lesson stays watched whole.
  { playProgress: 100, seconds: [120], shares: [100] },
  { playProgress: 40, seconds: [197, 120], shares: [100, 100] },
  { playProgress: 40, seconds: [196.5, 120], shares: [99, 60] },
])('while it plays, its place is saved: $seconds', async ({ playProgress, seconds, shares }) => {
  const room = await enter({ playProgress });
  for (const second of seconds) {
    player().position = second;
    await wait(5500);
  }
  expect([room.shares, room.positions, localStorage.getItem(KEY)]).toEqual([shares, seconds, `${seconds.at(-1)}`]);
});

test.for([[[]], [['onPrepared']], [['onPrepared', 'onSeekCompleted']], [['onPrepared', 'onFirstVideo']]])(
  'leaving after no more than %j saves nothing',
  async ([events]) => {
    const room = await enter({ saved: '100.5', plays: false });
    player().tell(...events);
    room.exitClassRoom();
    expect([room.shares, localStorage.getItem(KEY), room.exits]).toEqual([[], '100.5', 1]);
  },
);

test('a player whose set-up outlasts the room is released and never plays', async () => {
  let ready = (): void => {};
  Player.setUp = new Promise((done) => (ready = done));
  const room = await enter({ plays: false });
  room.exitClassRoom();
  ready();
  await wait(0);
  expect(player()).toMatchObject({ isReleased: true, status: 0 });
});

test.for(['{"a', '-4', '9999'])('the damaged position %s is told, and the lesson begins', async (saved) => {
  await enter({ saved });
  expect(player().seeks).toEqual([0]);
  expect(document.body.textContent).toContain('将从头播放');
});

test('after a crash the client’s record is newer than the page’s storage', async () => {
  await enter({ saved: '7', playPosition: 43.2 });
  expect(player().seeks).toEqual([43]);
});

test('a lesson without a saved position does not repeat what has played before its first picture', async () => {
  await enter({ saved: '0', plays: false });
  player().position = 0.3;
  await firstPicture();
  expect(player().seeks).toEqual([0.3]);
});

test('a refresh hides no failure, and a reload keeps place, speed and volume', async () => {
  const room = await enter();
  button('倍速').click();
  await wait(0);
  button('2.0X').click();
  button('1.25X').click();
  expect([...document.querySelectorAll('[role=status]')].map((toast) => toast.textContent)).toEqual(['1.25倍速播放']);
  mouse(find('.volume'), 'mouseenter');
  await wait(0);
  mouse(find('.volume-line'), 'click', 0, 70);
  player().position = 150;
  await wait(1000);

  room.roomBus.emit('KEJIAN_REFRESH');
  await press('ArrowRight');
  expect([find('.cover').textContent, player().seeks]).toEqual(['正在加载中...', [100]]);
  await wait(3000);
  expect([find('.cover'), player().status]).toEqual([null, 3]);

  player().status = 6;
  player().tell('onError');
  room.roomBus.emit('KEJIAN_REFRESH');
  await wait(5000);
  button('重新加载').click();
  await wait(2000);
  await firstPicture();
  expect(Player.all[0].isReleased).toBe(true);
  expect(Player.all[1]).toMatchObject({ seeks: [150], speed: 1.25, volume: 30 });
});

test('a lesson that is still loading at a refresh is in sight with its first picture', async () => {
  const room = await enter({ plays: false });
  room.roomBus.emit('KEJIAN_REFRESH');
  player().tell('onPrepared');
  await wait(3000);
  expect(find('.cover').textContent).toContain('重新加载');
  player().tell('onFirstVideo');
  await wait(0);
  expect(find('.cover')).toBeNull();
});

test('a refresh in the last moment of the lesson is no failure', async () => {
  const room = await enter();
  room.roomBus.emit('KEJIAN_REFRESH');
  player().resume = () => Object.assign(player(), { status: COMPLETED, position: LENGTH }).status;
  await wait(3000);
  expect(find('.cover')).toBeNull();
});

test('the lesson also plays if the client cannot tell when the screen is locked', async () => {
  await enter({ tellsOfLock: false });
  expect(player().seeks).toEqual([100]);
});

test('the volume is muted and given back, and a drag tells the player at its end', async () => {
  await enter({ showSpeed: '1' });
  expect(button('倍速')).toBeUndefined();
  const volumes = [];
  for (const label of ['静音', '取消静音']) {
    labelled(label).click();
    await wait(0);
    volumes.push(player().volume);
  }
  mouse(find('.volume'), 'mouseenter');
  await wait(0);
  mouse(find('[data-type=volume]'), 'pointerdown', 0, 50);
  for (const y of [20, -40]) mouse(document, 'pointermove', 0, y);
  volumes.push(player().volume);
  mouse(document, 'pointerup');
  expect([...volumes, player().volume]).toEqual([0, 50, 50, 80]);
});

test('the bar hides by itself, but not under the pointer or while it is held', async () => {
  await enter();
  const hiddenAfter = async (ms: number) => (await wait(ms), find('.bar').classList.contains('hidden'));
  expect([await hiddenAfter(2900), await hiddenAfter(200)]).toEqual([false, true]);
  mouse(find('.controller'), 'mousemove');
  expect(await hiddenAfter(9000)).toBe(false);
  mouse(find('.volume'), 'mouseenter');
  mouse(find('.controller'), 'mouseleave');
  expect(await hiddenAfter(9000)).toBe(false);
  mouse(find('.volume'), 'mouseleave');
  mouse(find('.controller'), 'mouseleave');
  expect([await hiddenAfter(1900), await hiddenAfter(200)]).toEqual([false, true]);
  find('#lbp-player').click();
  expect([await hiddenAfter(2900), await hiddenAfter(200)]).toEqual([false, true]);
});

test('a low system volume is told once for each value, and not during a pause', async () => {
  const room = await enter();
  const warnings = [];
  for (const volume of [50, 0, 0, 4, 30, 4, 2]) {
    if (volume === 2) labelled('暂停').click();
    room.systemVolume = volume;
    await wait(5000);
    warnings.push(Number(document.body.textContent.includes('音量过低')));
    document.body.replaceChildren(document.body.firstChild!);
  }
  expect(warnings).toEqual([0, 1, 0, 1, 0, 1, 0]);
});
