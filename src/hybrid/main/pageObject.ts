import { reportPage } from '@/common/application/crash-report';
import { addFrame, tellWholePage } from '@/common/application/windows/wholePage';
import type { HostPage, HostWindow } from '@/shell';
import { pageChannels, type WindowEvent, type WindowOperation } from '../sharedIPC/privateChannels';
import { servePrivate } from './mayCall';
import { serveMedia } from './media';
import { servePlugins } from './plugins';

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

/** What page objects of both generations need besides requests and events. Once for each process. */
export function servePageObjects(): void {
  servePrivate(pageChannels, {
    'pageObject/frameListens': addFrame,
    'parent/call': ({ page }, ...call) => page.send('parent/call', ...call),
    'parent/answer'({ page, frame }, ...answer) {
      if (frame.isTop) tellWholePage(page, 'parent/answer', ...answer);
    },
    currentWindow: ({ window }, name, on) => operations[name](window, Boolean(on)),
    'currentWindow/watch': watchWindow,
    crashReport: reportPage,
  });
  serveMedia();
  servePlugins();
}
