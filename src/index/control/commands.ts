import { closeMode, openMode } from '@/common/application/pageTools/eyeProtection';
import { getScreenShot, type ScreenshotOptions } from '@/common/application/pageTools/screenshot';
import { open } from '@/common/application/windows/open';
import { pageScripts, type ScriptName } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { decompress } from '@/common/system/file';
import { localData } from '@/data/localData';
import type { HostPage, HostWindow, Rect } from '@/shell';
import { browserHost } from '@/shell/host';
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

/** Returns how many bytes this process's objects and buffers take after a garbage collection. */
async function heapInUse(): Promise<number> {
  const { Session } = await import('node:inspector/promises');
  // This session stays inside the process and opens no port.
  const session = new Session();
  session.connect();
  try {
    await session.post('HeapProfiler.collectGarbage');
  } finally {
    // The session must not end while it still delivers its answer.
    setImmediate(() => session.disconnect());
  }
  const { heapUsed, arrayBuffers } = process.memoryUsage();
  return heapUsed + arrayBuffers;
}

const { remote, dialogs, system, app, windows, power } = browserHost;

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
  pinch: ({ window, x, y, on }) =>
    remote.pinch(remote.window(window as number), x as number, y as number, on as 'screen' | 'pad'),
  swipe: ({ window, x, y, right, down }) =>
    remote.swipe(remote.window(window as number), x as number, y as number, right as number, down as number),
  raise: ({ where, event, args }) => raise(where as string, event as string, (args as unknown[] | undefined) ?? []),
  dialog: ({ answer }) => dialogs.answerNext(answer as string | number | null),
  dialogs: () => dialogs.shown,
  asked: () => system.asked,
  awake: () => power.held(),
  heap: heapInUse,
  crash: async ({ page, window }) => {
    if (window) return remote.crashDocument(remote.window(window as number));
    const one = remote.page(page as number);
    // A page that has only just been opened has no process yet.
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
  unpack: ({ archive, target, ignoreBase }) =>
    decompress(archive as string, target as string, { ignoreBase: ignoreBase as boolean }),
  eyeCare: ({ page, on, seconds }) =>
    on ? openMode(remote.page(page as number), '', seconds as number) : closeMode(remote.page(page as number)),
  shoot: async ({ page, options }) =>
    (await getScreenShot({ page: remote.page(page as number) }, options as ScreenshotOptions)).filePath,
  close: ({ window }) => remote.window(window as number).close(),
  cross: ({ window }) => remote.pressCross(remote.window(window as number)),
  quit: () => void setImmediate(() => app.quit()),
};
