import type { LoadOptions } from '@/common/application/windows/open';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { ContainerType, Hooks } from '@/enum/baseContainer';
import type { HostPage, Rect } from '@/shell';

/** The part of the room window that a container needs. */
export type ContainerWindow = Pick<
  MainWindow,
  'addBrowserView' | 'checkAlive' | 'destroyBrowserView' | 'getBrowserViewWebContent' | 'setTopBrowserView'
>;

export interface ContainerConfig {
  /** The container's view has the same name. */
  name: string;
  type: ContainerType;
  sourceType: number;
  /** The folder of the unpacked package. */
  rootPath: string;
  location: Partial<Rect>;
  zIndex?: number;
  urlSearch?: LoadOptions;
  parentBVName?: string;
  mainWindow: ContainerWindow;
}

/** Tells why a hook has not been carried out. Pages get this record as it is. */
export interface ContainerFailure {
  timeout: boolean;
  name: string;
  task: Hooks;
  message: string;
  sourceType: number;
}

export interface TaskCallbacks {
  onError?: (failure: ContainerFailure) => void;
  onComplete?: () => void;
}

export type Params = Readonly<Record<string, unknown>>;

export interface ViewHandle {
  page: Pick<HostPage, 'run' | 'isUsable' | 'on'>;
  remove(): void;
}
