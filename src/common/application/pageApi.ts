import type { HostWindow } from '@/shell';
import { Port } from '@/utils/port';
import type MainWindow from './windows/room/MainWindowManager';

/** The page API's handlers open windows and rooms; this is what those tell it in return. */
interface PageApi {
  /** Opens the main side of the first generation; once for each process. */
  ipcInit(): void;
  /** Bus, lesson downloads and files of the home page. */
  serveHomePage(window: HostWindow): void;
  /** A page that could not be loaded has no page API and cannot tell it itself. */
  loadFailed(window: HostWindow): void;
  /** Tells the window's page that it is shown, though it has not been hidden. */
  tellShown(window: HostWindow): void;
  /** Opens the requests of the second generation; once, before the first room window. */
  registerActions(): void;
  /** From now on the requests and events of pages are served with this room. */
  setMainWindow(room: MainWindow): void;
}

export const pageApi = new Port<PageApi>('page API');
