// A room window and its views in a real browser. Pictures of the window show the order of the views.
import '@test/support/unitSetup';
import { expect, test, vi } from 'vitest';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { CrashNotice } from '@/common/application/windows/views/types';
import { studentAppConfig } from '@/config/studentAppConfig';
import type { ViewOptions } from '@/enum/views';
import type { BrowserHost } from '@/shell/host';
import { openHost } from '@test/support/host';
import { decode, pixel } from '@test/support/pictures';

// The pages of these tests use the client's messenger directly.
vi.mock('@/common/application/windows/pageScripts', () => {
  const source = 'window.client = client; window.ZI2Dodeve = { __browserViewName__: "" };';
  return { pageScripts: (name: string) => ({ hosts: ['www.korvani.test'], scripts: [{ name, source }] }) };
});

// Hides the log of the room, which is long.
vi.spyOn(console, 'log').mockImplementation(() => {});

const page = (colour: string, script = ''): string =>
  `https://www.korvani.test/?colour=${encodeURIComponent(colour)}&script=${encodeURIComponent(script)}`;

/** A page that never answers. */
const SILENT = 'https://www.korvani.test/silent';

interface Room {
  host: BrowserHost;
  room: MainWindow;
  add: (options: ViewOptions) => number;
}

const services = {
  switchStage: async (): Promise<void> => {},
  resetContainers: async (): Promise<void> => {},
};

async function openSchool(): Promise<BrowserHost> {
  studentAppConfig._bootstrap();
  const host = await openHost();
  host.session.onRequest(({ url }) => {
    if (url === SILENT) return new Promise(() => {});
    const { searchParams } = new URL(url);
    const ground = `<!doctype html><body style="margin:0;background:${searchParams.get('colour')}">`;
    const body = `${ground}<script>${searchParams.get('script')}</script>`;
    return { respond: { status: 200, headers: { 'content-type': 'text/html' }, body } };
  });
  return host;
}

async function enter(host: BrowserHost): Promise<Room> {
  const room = new MainWindow(services, host.windows);
  room.createBrowserWindow({ width: 600, height: 400 });
  await room.loadURL(page('#ffffff'));
  const add = (options: ViewOptions): number => {
    const made = room.addBrowserView(options);
    if (!made || 'errMsg' in made) throw new Error(`no view ${options.name}`);
    return made.id;
  };
  return { host, room, add };
}

/** Waits until points along the middle of the window have these colours. */
async function expectColours({ host, room }: Room, wanted: Record<number, string>, what?: string): Promise<void> {
  const look = async (): Promise<Record<string, string>> => {
    const picture = decode(await host.remote.picture(room.currentWindow!));
    return Object.fromEntries(Object.keys(wanted).map((x) => [x, pixel(picture, Number(x), 200)]));
  };
  await expect.poll(look, { message: what }).toEqual(wanted);
}

const colours = {
  A: '#ff0000',
  B: '#00ff00',
  C: '#0000ff',
  U1: '#ffff00',
  U2: '#00ffff',
  U3: '#ff00ff',
} as const;
type Name = keyof typeof colours;
const names = Object.keys(colours) as Name[];
const isOverlay = (name: Name): boolean => name.startsWith('U');

/** Each view lies a step further to the right than the one before. */
const STEP = 40;
const WIDTH = names.length * STEP;
const place = (name: Name) => ({ x: names.indexOf(name) * STEP, y: 0, width: WIDTH, height: 400 });
const columns = Array.from({ length: names.length * 2 }, (_, index) => index * STEP + STEP / 2);

const createStacked = ({ add }: Room, name: Name): number =>
  add({ name, bounding: place(name), url: page(colours[name]), type: isOverlay(name) ? 'UIBV' : undefined });

/** Checks that the window shows exactly these views, the lowest first. */
async function expectOrder(opened: Room, order: readonly Name[], what = order.join(' ')): Promise<void> {
  const colourAt = (at: number): string => {
    const top = order.findLast((name) => at >= place(name).x && at < place(name).x + WIDTH);
    return top ? colours[top] : '#ffffff';
  };
  await expectColours(opened, Object.fromEntries(columns.map((at) => [at, colourAt(at)])), what);
}

test('views have the order that pages ask for, below all overlays, and hidden ones are not shown', async () => {
  const opened = await enter(await openSchool());
  const { room } = opened;
  const hide = (name: Name) => void room.setBrowserViewStatus({ name, status: 'hide' });
  const show = (name: Name) => void room.setBrowserViewStatus({ name, status: 'show' });
  for (const name of ['A', 'U1', 'U2', 'B'] as const) createStacked(opened, name);
  await expectOrder(opened, ['A', 'B', 'U1', 'U2']);

  const steps: [action: () => unknown, shown: Name[]][] = [
    [() => createStacked(opened, 'U3'), ['A', 'B', 'U3', 'U1', 'U2']],
    [() => room.setTopBrowserView('U1'), ['A', 'B', 'U1', 'U2', 'U3']],
    [() => room.setTopBrowserView({ name: 'A' }), ['B', 'A', 'U1', 'U2', 'U3']],
    [() => room.setBottomBrowserView('A'), ['A', 'B', 'U1', 'U2', 'U3']],
    [() => hide('U1'), ['A', 'B', 'U2', 'U3']],
    [() => createStacked(opened, 'C'), ['A', 'B', 'C', 'U2', 'U3']],
    [() => room.setBottomBrowserView('C'), ['C', 'A', 'B', 'U2', 'U3']],
    [() => show('U1'), ['C', 'A', 'B', 'U1', 'U2', 'U3']],
    [() => room.setMiniSizeBrowserView({ name: 'A' }), ['C', 'B', 'U1', 'U2', 'U3']],
    [() => room.setDefaultSizeBrowserView({ name: 'A', bounding: place('A') }), ['C', 'B', 'A', 'U1', 'U2', 'U3']],
    [() => room.destroyBrowserView({ name: 'U2' }), ['C', 'B', 'A', 'U1', 'U3']],
    [() => createStacked(opened, 'U2'), ['C', 'B', 'A', 'U2', 'U1', 'U3']],
  ];
  for (const [action, shown] of steps) {
    action();
    await expectOrder(opened, shown);
  }

  // Does the same with random calls, and compares the result with the rules in their shortest form.
  const seed = Number(process.env.SEED ?? Date.now() % 1_000_000);
  let state = seed;
  const pick = <Item>(items: readonly Item[]): Item => {
    state = (state * 48_271 + 11) % 2_147_483_647;
    return items[state % items.length];
  };
  let order: Name[] = ['C', 'B', 'A', 'U2', 'U1', 'U3'];
  const hidden = new Set<Name>();
  const up = (...raised: Name[]) => (order = [...order.filter((name) => !raised.includes(name)), ...raised]);
  const come = (name: Name) => {
    hidden.delete(name);
    up(name);
    up(...(['U1', 'U3', 'U2'] as const).filter((overlay) => overlay !== name));
  };
  const actions: Record<string, [action: (name: Name) => unknown, rule: (name: Name) => unknown]> = {
    top: [(name) => room.setTopBrowserView({ name }), come],
    bottom: [(name) => room.setBottomBrowserView({ name }), (name) => up(...order.filter((other) => other !== name))],
    hide: [hide, (name) => hidden.add(name)],
    show: [show, come],
  };
  const done = [`SEED=${seed}`];
  for (let round = 0; round < 25; round++) {
    for (const name of [pick(names), pick(names)]) {
      const what = pick(Object.keys(actions));
      done.push(`${what} ${name}`);
      for (const act of actions[what]) act(name);
    }
    const shown = order.filter((name) => !hidden.has(name));
    await expectOrder(opened, shown, done.join(', '));
  }
});

test('pages know their own name and get only messages that are for them', async () => {
  const opened = await enter(await openSchool());
  const { host, room, add } = opened;
  const hear = `window.heard = []; client.on('note', (...values) => heard.push(values));`;
  const url = page('#ffffff', hear);
  await room.loadURL(url);
  const ids = {
    room: add({ name: 'room', url }),
    child: add({ name: 'ch"ild', url, parentBVName: 'room', sourceType: 7 }),
  };
  const [roomPage, childPage] = Object.values(ids).map((id) => host.windows.pageById(id)!);
  const window = room.currentWindow!;

  const whoAmI =
    '[ZI2Dodeve.__browserViewName__, ZI2Dodeve.__sourceType__, window.__parentBVName__ ?? "", location.search.includes("__parentBVName__=room")]';
  const isNamed = async () => {
    await expect.poll(() => roomPage.run(whoAmI)).toEqual(['room', 'undefined', '', false]);
    await expect.poll(() => childPage.run(whoAmI)).toEqual(['ch"ild', '7', 'room', true]);
  };
  await isNamed();
  roomPage.reload();
  childPage.reload();
  await isNamed();
  expect(await window.page.run('window.bwId')).toBe(window.id);

  const from = (targetName?: string) => ({ targetName, sourceID: -1, sourceContainer: 'mainProcess' });
  room.send2RenderProcess('note', 1, 'room');
  room.send2RenderProcess('note', 2, { targetId: ids.child });
  room.send2RenderProcess('note', 3, {});
  room.send2RenderProcess('note', 4, { targetId: 9999 });
  room.send2RenderProcess('note', 5, 'nobody');
  room.send2RoomRenderer('note', 6);
  room.send2BWRenderProcess('note', 7, 'extra');
  await expect.poll(() => window.page.run('heard')).toEqual([[7, 'extra']]);
  await expect.poll(() => roomPage.run('heard')).toEqual([[1, from('room')], [3, from()], [4, from()], [6]]);
  await expect
    .poll(() => childPage.run('heard'))
    .toEqual([
      [2, from('ch"ild')],
      [3, from()],
      [4, from()],
    ]);

  const notices: CrashNotice[] = [];
  room.listenRenderProcessGone((notice) => notices.push(notice));
  host.remote.crash(host.remote.page(ids.room));
  await expect.poll(() => notices).toMatchObject([{ name: 'room', type: 'browserView', reason: 'crashed' }]);
  expect(await childPage.run('1 + 1')).toBe(2);
  host.remote.crash(host.remote.page(window.page.id));
  await expect.poll(() => notices[1]).toMatchObject({ name: 'mainWindow', type: 'browserWindow', reason: 'crashed' });
});

test('eye protection covers the window and every view, including new ones', async () => {
  const opened = await enter(await openSchool());
  const { room, add } = opened;
  const view = (name: string, x: number) =>
    add({ name, bounding: { x, y: 0, width: 100, height: 400 }, url: page('#ffffff') });
  view('before', 100);
  await room.eyeMode({ isOpen: true, color: '255,0,0' });
  view('after', 200);
  await expectColours(opened, { 50: '#ffb2b2', 150: '#ffb2b2', 250: '#ffb2b2' });
  await room.eyeMode({ isOpen: false });
  await expectColours(opened, { 50: '#ffffff', 150: '#ffffff', 250: '#ffffff' });
  await room.eyeMode({ isOpen: true, color: '255,0,0' });
  await expectColours(opened, { 50: '#ffb2b2', 150: '#ffb2b2', 250: '#ffb2b2' });
});

test('a room can be closed while its pages flood the client, and while its views never load', async () => {
  const host = await openSchool();
  const [flooding, silent] = await Promise.all([enter(host), enter(host)]);
  flooding.add({ name: 'room', url: page('#ffffff') });
  for (const name of ['room', 'other']) silent.add({ name, url: SILENT });
  const rooms = [flooding.room, silent.room];
  const windows = rooms.map((room) => room.currentWindow!);
  const pids = await Promise.all(windows.map((window) => window.page.pid()));

  const flooded = new Promise((done) => host.messages.on('flood', done));
  const flood = `setInterval(() => { for (let n = 0; n < 5000; n++) client.send('flood', n, 'x'.repeat(100)); })`;
  const pages = [windows[0].page, flooding.room.getBrowserViewWebContent({ name: 'room' })!];
  // The pages end before they can answer.
  for (const one of pages) one.run(flood).catch(() => {});
  await flooded;
  await Promise.all(rooms.map((room) => room.close()));
  expect(windows.map((window) => window.isDestroyed())).toEqual([true, true]);
  const alive = async () => (await host.processes()).filter(({ pid }) => pids.includes(pid));
  await expect.poll(alive).toEqual([]);
});
