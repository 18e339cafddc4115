// Leaving a class in order: each page runs its clean-up, and the room page acts when all have answered.
import { isPage } from './environment';
import { CrossPageEvent } from './events';
import { _kcef } from './kcef';
import { write, writeError } from './log';
import { emitEvent, isInFrame, onEvent, pageApi } from './pageApi';

const TAG = '[BeforeDestroy]';

/** How long the room waits for a page that hangs or has crashed. */
const TIME_LIMIT_MS = 5000;
/** How often the room checks whether the views that it waits for still exist. */
const LOOK_EVERY_MS = 250;

export interface Task {
  fn: (autoClose: boolean) => unknown;
  name: string;
  /** Tasks of the type "end" run after all others. */
  type?: string;
}

export interface Teardown {
  autoClose: boolean;
  /** With "room-change" the pupil goes on to another room. */
  trigger: string;
}

const teardownOf = (data?: Partial<Teardown> | null): Teardown => ({
  autoClose: data?.autoClose ?? true,
  trigger: data?.trigger ?? '',
});

interface Round extends Teardown {
  /** The pages that have answered. */
  answered: Set<string>;
  timers: ReturnType<typeof setTimeout>[];
}

function leave(): void {
  try {
    _kcef.invokeMethod('exitClassRoom');
  } catch (error) {
    // A failing hook must not keep the pupil in the class.
    writeError(TAG, error);
    void pageApi.invokeMethod.exitClassRoom().catch(writeError);
  }
}

/** Needs both parts: two views may have the same path, and the frames of a view share its id. */
const pageKey = (viewId: number, path = ''): string => `${viewId} ${path}`;

/** Runs only in the room page: waits for the other pages, then leaves the class. */
class RollCall {
  /** The view's id for each page that has tasks. */
  private readonly registered = new Map<string, number>();
  private round?: Round;

  listen(): void {
    write(TAG, 'registerEventsOnlyRoom');
    onEvent<string>(CrossPageEvent.classRoomRegisterName, (path, { sourceID }) =>
      this.registered.set(pageKey(sourceID, path), sourceID),
    );
    onEvent<Teardown & { currentPathName?: string }>(CrossPageEvent.classRoomDestroyed, (answer, { sourceID }) => {
      const round = this.roundOf(teardownOf(answer));
      if (!round) return;
      round.answered.add(pageKey(sourceID, answer?.currentPathName));
      write(TAG, 'pageNameQueue', answer?.currentPathName, [...round.answered], [...this.registered.keys()]);
      this.finishWhenComplete(round);
    });
    // Asks pages to register again that loaded before this one, or before its reload.
    emitEvent(CrossPageEvent.classRoomRollCall);
  }

  /** A repeated request does not start the teardown again. A request of another kind replaces it. */
  begin(teardown: Teardown): void {
    if (this.roundOf(teardown)) return;
    this.endRound();
    const round: Round = { ...teardown, answered: new Set(), timers: [] };
    const look = (): void => void this.dropGoneViews(round).catch((error: unknown) => writeError(TAG, error));
    round.timers = [setInterval(look, LOOK_EVERY_MS), setTimeout(() => this.finish(round), TIME_LIMIT_MS)];
    this.round = round;
    look();
  }

  private roundOf({ autoClose, trigger }: Teardown): Round | undefined {
    return this.round?.autoClose === autoClose && this.round.trigger === trigger ? this.round : undefined;
  }

  private async dropGoneViews(round: Round): Promise<void> {
    const known = [...this.registered].filter(([, id]) => id !== pageApi.__containerId__);
    const { data: views } = await pageApi.bvManager.getBrowserViews();
    for (const [page, id] of known) if (views && !views.has(id)) this.registered.delete(page);
    this.finishWhenComplete(round);
  }

  private finishWhenComplete(round: Round): void {
    if (round === this.round && [...this.registered.keys()].every((page) => round.answered.has(page)))
      this.finish(round);
  }

  private finish({ trigger, autoClose }: Round): void {
    this.endRound();
    write(TAG, 'trigger all classRoomDestroyed, trigger autoClose', trigger, autoClose);
    if (trigger === 'room-change') {
      emitEvent(CrossPageEvent.canGoClassRoom);
    } else if (autoClose) {
      write(TAG, 'trigger all ExitClassRoom');
      leave();
    }
  }

  private endRound(): void {
    this.round?.timers.forEach(clearTimeout);
    this.round = undefined;
  }
}

/** A page's clean-up tasks. Each teardown runs all of them again. */
export class BeforeDestroy {
  readonly currentPathName = location.pathname;
  private readonly queue: Task[] = [];
  private rollCall?: RollCall;

  _start(): this {
    this.log('constructor');
    onEvent<Partial<Teardown> | undefined>(CrossPageEvent.classRoomBeforeDestroy, (data) => {
      const teardown = teardownOf(data);
      this.log('trigger classRoomBeforeDestroy autoClose', teardown.autoClose);
      void this.execute(teardown);
    });
    onEvent(CrossPageEvent.classRoomRollCall, () => this.queue.length > 0 && this.register());
    if (this.isRoom() && !isInFrame) (this.rollCall = new RollCall()).listen();
    return this;
  }

  isRoom = (): boolean => isPage('room');
  log = (...values: unknown[]): void => write(TAG, ...values);

  /** Returns the number of tasks, as the task's id. From the first task on, the room waits for this page. */
  add(task: Task): number {
    if (this.queue.length === 0) this.register();
    return this.queue.push(task);
  }

  async execute(data?: Partial<Teardown>): Promise<void> {
    const teardown = teardownOf(data);
    this.rollCall?.begin(teardown);
    if (this.queue.length === 0) return;
    for (const isEnd of [false, true]) {
      try {
        for (const { name, fn } of this.queue.filter(({ type }) => (type === 'end') === isEnd)) {
          this.log(`${name} 执行`);
          await fn(teardown.autoClose);
        }
      } catch (error) {
        writeError(TAG, error);
      }
    }
    this.triggerClassRoomDestroyed(teardown);
    this.log('execute end');
  }

  triggerClassRoomDestroyed(teardown: Teardown): void {
    emitEvent(CrossPageEvent.classRoomDestroyed, { currentPathName: this.currentPathName, ...teardown });
  }

  private register(): void {
    emitEvent(CrossPageEvent.classRoomRegisterName, this.currentPathName);
  }
}

export const classBeforeDestroy = new BeforeDestroy()._start();
