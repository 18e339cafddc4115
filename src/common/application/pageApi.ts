import type { HostWindow } from '@/shell';
import { Port } from '@/utils/port';
import type MainWindow from './windows/room/MainWindowManager';

/** What windows and rooms ask of the page API, whose handlers in turn open windows and rooms. */
interface PageApi {
  /** Opens the main side of the first generation. Call it once for each process. */
  ipcInit(): void;
  /** Connects the home window to its message bus, and through it to lesson downloads and files. */
  serveHomePage(window: HostWindow): void;
  /** Reports that the window's page could not be loaded: without a page API the page cannot report this itself. */
  loadFailed(window: HostWindow): void;
  /** Tells the window's page that it is shown, even if it has not been hidden. */
  tellShown(window: HostWindow): void;
  /** Opens the requests of the second generation. Call it once, before the first room window. */
  registerActions(): void;
  /** Connects the requests and events of pages with this room from now on. */
  setMainWindow(room: MainWindow): void;
}

export const pageApi = new Port<PageApi>('page API');
