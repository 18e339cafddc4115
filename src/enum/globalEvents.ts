import type { AppEvents, HostPage, ProcessGone, Refusable } from '@/shell';

/**
 * Events of the application-wide hub of the main process. @offered: `APP_WINDOW_ALL_CLOSED`, `APP_FLOW_CHANGE_CHANNEL`,
 * `APP_EXIT_APP`, `APP_RESTART` and `APP_RENDER_CHANNEL`, which the client never emits.
 */
export const IAppGlobalEventEnum = {
  ACTIVATE: 'ACTIVATE',
  APP_READY: 'APP_READY',
  APP_WINDOW_ALL_CLOSED: 'APP_WINDOW_ALL_CLOSED',
  APP_BEFORE_QUIT: 'APP_BEFORE_QUIT',
  APP_WILL_QUIT: 'APP_WILL_QUIT',
  APP_QUIT: 'APP_QUIT',
  CHILD_PROCESS_GONE: 'CHILD_PROCESS_GONE',
  RENDER_PROCESS_GONE: 'RENDER_PROCESS_GONE',
  APP_CERTIFICATE_ERROR: 'APP_CERTIFICATE_ERROR',
  APP_LOCK_SCREEN: 'APP_LOCK_SCREEN',
  APP_UNLOCK_SCREEN: 'APP_UNLOCK_SCREEN',
  APP_SUSPEND: 'APP_SUSPEND',
  APP_RESUME: 'APP_RESUME',
  APP_FLOW_CHANGE_CHANNEL: 'APP_FLOW_CHANGE_CHANNEL',
  APP_START_UP: 'APP_START_UP',
  APP_INDEXED_LAUNCHED: 'APP_INDEXED_LAUNCHED',
  APP_USER_LOGGED_IN: 'APP_USER_LOGGED_IN',
  APP_BEFORE_CLASS_ENTER: 'APP_BEFORE_CLASS_ENTER',
  APP_CLASS_ENTERED: 'APP_CLASS_ENTERED',
  APP_BEFORE_CLASS_EXIT: 'APP_BEFORE_CLASS_EXIT',
  APP_CLASS_EXITED: 'APP_CLASS_EXITED',
  /** Comes once for each class, whatever kind it is and however it ends, when its last window is gone. */
  APP_CLASS_OVER: 'APP_CLASS_OVER',
  APP_REENTER_ROOM: 'APP_REENTER_ROOM',
  APP_EXIT_APP: 'APP_EXIT_APP',
  APP_RESTART: 'APP_RESTART',
  APP_UPDATE: 'APP_UPDATE',
  APP_ONLINE: 'APP_ONLINE',
  APP_OFFLINE: 'APP_OFFLINE',
  APP_RENDER_CHANNEL: 'APP_RENDER_CHANNEL',
  STAGE_CHANGED: 'STAGE_CHANGED',
} as const;
export type IAppGlobalEventEnum = (typeof IAppGlobalEventEnum)[keyof typeof IAppGlobalEventEnum];

/** Comes first with every event of the host. Only the quit that `APP_BEFORE_QUIT` announces can be prevented. */
export interface HostEvent extends Refusable {
  readonly type: keyof AppEvents;
  /** The page whose process has ended. */
  readonly page?: HostPage;
}

/** The arguments of each event. */
export interface AppGlobalEventArguments {
  ACTIVATE: [HostEvent];
  APP_READY: [HostEvent];
  APP_WINDOW_ALL_CLOSED: [];
  APP_BEFORE_QUIT: [HostEvent];
  APP_WILL_QUIT: [HostEvent];
  APP_QUIT: [HostEvent, exitCode: number];
  CHILD_PROCESS_GONE: [HostEvent, ...AppEvents['child-gone']];
  RENDER_PROCESS_GONE: [HostEvent, details: ProcessGone];
  /** The certificate is always null, since the browser does not hand out those that it has refused. */
  APP_CERTIFICATE_ERROR: [
    HostEvent,
    page: HostPage | null,
    url: string,
    error: string,
    certificate: null,
    answer: (accept: boolean) => void,
  ];
  APP_LOCK_SCREEN: [true];
  APP_UNLOCK_SCREEN: [true];
  APP_SUSPEND: [true];
  APP_RESUME: [true];
  APP_FLOW_CHANGE_CHANNEL: [];
  APP_START_UP: [];
  APP_INDEXED_LAUNCHED: [Record<string, never>];
  APP_USER_LOGGED_IN: [{ uid: string | number }];
  APP_BEFORE_CLASS_ENTER: [];
  APP_CLASS_ENTERED: [Record<string, never>];
  APP_BEFORE_CLASS_EXIT: [];
  APP_CLASS_EXITED: [Record<string, never>];
  APP_CLASS_OVER: [];
  APP_REENTER_ROOM: [{ doClose: boolean }];
  APP_EXIT_APP: [];
  APP_RESTART: [];
  APP_UPDATE: [{ type: 'openUpgradeWindow' | 'FINISH' | 'ignore' | 'downloading' }];
  APP_ONLINE: [];
  APP_OFFLINE: [];
  APP_RENDER_CHANNEL: [];
  /** The new stage. */
  STAGE_CHANGED: [string];
}
