import type { RouterConfig } from '@/business/signal/types';
import type MainWindow from '@/common/application/windows/room/MainWindowManager';

/** What the room page hands to its lecture. */
export type LectureOptions = Readonly<Record<string, unknown>>;

/** The settings for all services of a lecture. The page's options replace the defaults of the kind of room. */
export interface LectureConfig extends RouterConfig {
  isLBP?: boolean | number;
  isLIVE?: boolean | number;
  isREPLAY?: boolean | number;
  isPlayBack?: number;
  [option: string]: unknown;
}

/** The lecture of one kind of room. */
export interface RoomLecture {
  _bootstrap(options: LectureOptions, mainWindow: MainWindow): Promise<void>;
  _start(options: LectureOptions, mainWindow: MainWindow): Promise<void>;
  _close(): Promise<void>;
}
