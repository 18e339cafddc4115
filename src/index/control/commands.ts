import { open } from '@/common/application/windows/open';
import { pageScripts, type ScriptName } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { localData } from '@/data/localData';
import { host } from '@/shell';
import type { HostPage, HostWindow, Rect } from '@/shell';
import { fileCommands } from './files';
import { heapInUse } from './heap';
import { raise } from './raise';

type Args = Record<string, unknown>;

const describe = (id: number, page: HostPage, bounds: Rect, visible: boolean): object => ({
  id,
  pageId: page.id,
  url: page.url(),
  title: page.title(),
  bounds,
  visible,
});

const describeWindow = (window: HostWindow): object => ({
  ...describe(window.id, window.page, window.bounds(), window.isVisible() && !window.isMinimized()),
  views: window.views().map((view) => describe(view.page.id, view.page, view.bounds(), view.isAttached())),
});

const { remote, dialogs, system, app, windows, power } = host;

export const commands: Record<string, (args: Args) => unknown> = {
  windows: () => windows.all().map(describeWindow),
  run: ({ page, code }) => remote.page(page as number).evaluate(code as string, true),
  picture: async ({ window, rect }) =>
    (await remote.picture(remote.window(window as number), rect as Rect | undefined)).toString('base64'),
  keys: ({ page, text, keys }) =>
    text === undefined
      ? remote.press(remote.page(page as number), keys as string)
      : remote.type(remote.page(page as number), text as string),
  mouse: ({ window, x, y, type }) =>
    remote.mouse(remote.window(window as number), x as number, y as number, type as string | undefined),
  raise: ({ where, event, args }) => raise(where as string, event as string, (args as unknown[] | undefined) ?? []),
  dialog: ({ answer }) => dialogs.answerNext(answer as string | number | null),
  dialogs: () => dialogs.shown,
  asked: () => system.asked,
  awake: () => power.held(),
  heap: heapInUse,
  crash: async ({ page, window }) => {
    if (window) return remote.crashDocument(remote.window(window as number));
    const one = remote.page(page as number);
    // A page that has only just been asked for has no process yet.
    await one.evaluate('0');
    remote.crash(one);
  },
  store: ({ set, get }) => {
    for (const [key, value] of Object.entries((set as Args | undefined) ?? {})) localData.set(key, value);
    return get === undefined ? null : localData.get(get as string);
  },
  open: async ({ url, script }) => {
    const window = SuperWindow.createBrowserWindow(script ? { page: pageScripts(script as ScriptName) } : undefined);
    await open(window.page, url as string);
    return describeWindow(window);
  },
  ...fileCommands,
  close: ({ window }) => remote.window(window as number).close(),
  cross: ({ window }) => remote.pressCross(remote.window(window as number)),
  quit: () => void setImmediate(() => app.quit()),
};
