import { reportPage } from '@/common/application/crash-report';
import { addFrame, tellWholePage } from '@/common/application/windows/wholePage';
import { host, type HostPage, type HostWindow } from '@/shell';
import { PageObjectChannel, type WindowEvent, type WindowOperation } from '../sharedIPC/pageObject';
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
    window.on(event, () => tellWholePage(page, PageObjectChannel.WINDOW_EVENT, event));
  }
}

export const tellShown = ({ page }: HostWindow): void => tellWholePage(page, PageObjectChannel.WINDOW_EVENT, 'show');

/** What page objects of both generations need besides requests and events. Once for each process. */
export function servePageObjects(): void {
  const { messages } = host;
  messages.on(PageObjectChannel.FRAME_LISTENS, addFrame);
  messages.on(PageObjectChannel.PARENT_CALL, ({ page }, ...call) => page.send(PageObjectChannel.PARENT_CALL, ...call));
  messages.on(PageObjectChannel.PARENT_ANSWER, ({ page, frame }, ...answer) => {
    if (frame.isTop) tellWholePage(page, PageObjectChannel.PARENT_ANSWER, ...answer);
  });
  messages.on(PageObjectChannel.WINDOW, ({ window }, name, on) => {
    if (Object.hasOwn(operations, String(name))) operations[name as WindowOperation](window, Boolean(on));
  });
  messages.on(PageObjectChannel.WATCH_WINDOW, watchWindow);
  messages.on(PageObjectChannel.CRASH_REPORT, reportPage);
  serveMedia();
  servePlugins();
}
