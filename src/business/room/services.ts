// Where rooms meet what builds on them. Start-up hands in what exists; the rest stands here in its place and does
// nothing yet. Lectures need no place of their own: a room's lecture begins with its page's requests, sets `firstLoaded`
// of the room controller, and ends with `APP_BEFORE_CLASS_EXIT`, which comes before every way out of a room.
import type MainWindow from '@/common/application/windows/room/MainWindowManager';
import type { ClassOption } from './app-flow-entry/classOption';
import type { ExitRequest } from './app-flow-entry/types';

const later = (): void => {};

export const roomServices = {
  // --- application manager ---------------------------------------------------------------------------------------------
  /** Hands a way out of the room to the entry that leaves classes. */
  exitRoom: (_request: ExitRequest): void => {},
  /** The class goes on in another window: it counts as entered again. */
  classGoesOn: later,

  // --- page API --------------------------------------------------------------------------------------------------------
  /** The requests of the second generation; asked once, before the first room window. */
  registerActions: later,
  /** From now on the requests of pages are served with this room. */
  setMainWindow: (_room: MainWindow): void => {},

  // --- containers ------------------------------------------------------------------------------------------------------
  /** Forgets the business containers of a room whose views have gone. */
  resetContainers: async (): Promise<void> => {},

  // --- live connection -------------------------------------------------------------------------------------------------
  /** The connection that older room pages start and stop by request. */
  startRealTimeClient: (_data: unknown, _room?: MainWindow): void => {},
  stopRealTimeClient: later,
  /** Where the media player writes what it dies of. */
  setupNodePlayerCrashLog: later,

  // --- kinds of rooms that are still to come; true once the room is open -------------------------------------------------
  openFirstGeneration: async (_requester: unknown, _url: string): Promise<boolean> => false,
  openOffline: async (_option: ClassOption): Promise<boolean> => false,
};

export type RoomServices = typeof roomServices;

export const connectRooms = (services: Partial<RoomServices>): void => void Object.assign(roomServices, services);
