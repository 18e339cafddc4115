import { homeStorage } from '@/business/BaseLaunchService/homeStorage';
import { placesFor } from '@/business/BaseLaunchService/placesFor';
import { getMainWindow } from '@/business/BaseLaunchService/window';
import { getThemeFileById, getThemePath } from '@/business/download/themeLookup';
import { reportPage } from '@/common/application/crash-report';
import { addFrame, tellWholePage } from '@/common/application/windows/wholePage';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { runtimeConfig } from '@/config/runtimeConfig';
import type { HostPage, HostWindow, Sender } from '@/shell';
import {
  homeStorageChannels,
  lessonChannels,
  pageChannels,
  type WindowEvent,
  type WindowOperation,
} from '../sharedIPC/privateChannels';
import { serveMedia } from './media';
import { servePlugins } from './plugins';
import { servePrivate } from './serve';

const operations: Record<WindowOperation, (window: HostWindow, on: boolean) => void> = {
  close: (window) => window.close(),
  focus: (window) => window.focus(),
  center: (window) => window.center(),
  setFullScreen: (window, on) => window.setFullScreen(on),
  setResizable: (window, on) => window.setResizable(on),
};

const watching = new WeakSet<HostPage>();

/** Tells the page when its window is shown and hidden. */
function watchWindow({ page, window }: { page: HostPage; window: HostWindow }): void {
  if (watching.has(page)) return;
  watching.add(page);
  for (const event of ['show', 'hide'] satisfies WindowEvent[]) {
    window.on(event, () => tellWholePage(page, 'currentWindow/event', event));
  }
}

export const tellShown = ({ page }: HostWindow): void => tellWholePage(page, 'currentWindow/event', 'show');

/** Serves what page objects of both generations need besides requests and events. Call it once for each process. */
export function servePageObjects(): void {
  servePrivate(pageChannels, {
    'pageObject/frameListens': addFrame,
    'parent/call': ({ page }, ...call) => page.send('parent/call', ...call),
    'parent/answer'({ page, frame }, ...answer) {
      if (frame.isTop) tellWholePage(page, 'parent/answer', ...answer);
    },
    'frame/key': ({ page }, key) => page.send('frame/key', key),
    currentWindow: ({ window }, name, on) => operations[name](window, Boolean(on)),
    'currentWindow/watch': watchWindow,
    crashReport: reportPage,
  });
  serveMedia();
  servePlugins();
}

/** Serves the parts of a lesson's data that exist in the main process only. */
export const startLessonServices = (): void =>
  servePrivate(lessonChannels, {
    'commonData/runtimeConfig': () => runtimeConfig,
    'commonData/getAllRules': () => doubleCloud.getAllRules(),
    'commonData/getThemePath': (_sender, sourceType, id) => getThemePath(sourceType, id),
    'commonData/getThemeFileById': (_sender, fileName, sourceType, id) => getThemeFileById(fileName, sourceType, id),
  });

const isHomePage = ({ page, frame }: Sender): boolean => frame.isTop && page === getMainWindow()?.page;

/** What found no room in the storage of the built-in pages. It passes from one to the next as long as the client runs. */
const unstored = new Map<string, string>();

/** Hands the storage of one page of the home window to the next, and between built-in pages what found no room there. */
export const serveHomeStorage = (): void =>
  servePrivate(homeStorageChannels, {
    'homeStorage/take': (sender) => (isHomePage(sender) ? homeStorage.take(sender.frame.url) : null),
    'homeStorage/kept': (sender) => (isHomePage(sender) ? homeStorage.kept() : null),
    'homeStorage/pupil': (sender, uid, entries) => (isHomePage(sender) ? placesFor(uid, entries) : null),
    'homeStorage/begun': (sender, entries) => {
      if (isHomePage(sender)) homeStorage.begun(sender.frame.url, entries);
    },
    'homeStorage/unstored': () => [...unstored],
    'homeStorage/outgrown'(_sender, key, val) {
      if (val === undefined) unstored.delete(key);
      else unstored.set(key, val);
    },
  });
