import type { AppGlobalEventArguments, IAppGlobalEventEnum } from '@/enum/globalEvents';

/**
 * The hooks in order, each with its global event. `setup` has none, because the start itself calls it. Nothing calls
 * the other three without an event.
 */
export const hookEvents = {
  setup: null,
  appReady: 'APP_READY',
  indexLaunched: 'APP_INDEXED_LAUNCHED',
  loggedIn: 'APP_USER_LOGGED_IN',
  beforeClassEnter: 'APP_BEFORE_CLASS_ENTER',
  classEntered: 'APP_CLASS_ENTERED',
  beforeClassExit: 'APP_BEFORE_CLASS_EXIT',
  classExited: 'APP_CLASS_EXITED',
  beforeAppQuit: 'APP_BEFORE_QUIT',
  appQuitted: 'APP_QUIT',
  crashCaptured: 'RENDER_PROCESS_GONE',
  errorCaptured: null,
  updateTriggered: 'APP_UPDATE',
  locked: null,
  unlocked: null,
} as const satisfies Record<string, IAppGlobalEventEnum | null>;

export type ILifeCycleEnum = keyof typeof hookEvents;

export const APP_CORE_LIFE_CYCLE = Object.keys(hookEvents) as ILifeCycleEnum[];

export const ILifeCycleEnum = Object.fromEntries(APP_CORE_LIFE_CYCLE.map((name) => [name, name])) as {
  [Name in ILifeCycleEnum]: Name;
};

type First<Args> = Args extends [infer Context, ...unknown[]] ? Context : undefined;
type ContextOf<Event> = Event extends IAppGlobalEventEnum ? First<AppGlobalEventArguments[Event]> : object;

/** A hook gets the first argument of its event. */
export type Hooks = { [Name in ILifeCycleEnum]: (context: ContextOf<(typeof hookEvents)[Name]>) => unknown };
