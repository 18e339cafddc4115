import type { Hooks } from '@/enum/baseContainer';
import { ContainerLog as log } from '@/logger';
import { AsyncSeriesTask } from '@/utils/seriesTask';
import { type ContainerConfig, type ContainerFailure, messageOf, type TaskCallbacks } from './types';

export const CONTAINER_TIMEOUT_TIME = 15_000;

export interface HookTask extends TaskCallbacks {
  hook: Hooks;
  /** Sets the page to work. */
  work: () => void;
  /** Goes ahead of the tasks that wait. */
  isUrgent?: boolean;
}

/** The tasks of one container: each begins when the page has answered the one before, or has let its time pass. */
export class HookQueue {
  private readonly tasks = new AsyncSeriesTask();
  private running: { hook: Hooks; end(failure?: ContainerFailure): void } | undefined;
  /** What comes after the last task, as long as that task waits. */
  private followers: (() => void)[] | undefined;
  private isClosed = false;

  constructor(private readonly owner: Pick<ContainerConfig, 'name' | 'sourceType'>) {}

  add(task: HookTask): void {
    const followers: (() => void)[] = [];
    if (!task.isUrgent) this.followers = followers;
    this.tasks[task.isUrgent ? 'addFirst' : 'add'](task.hook, () => {
      if (this.followers === followers) this.followers = undefined;
      const ended = this.run(task);
      for (const step of followers) step();
      return ended;
    });
    void this.tasks.run();
  }

  /** Takes the step once all tasks so far have begun: at once when none waits. */
  inTurn(step: () => void): void {
    if (this.followers) this.followers.push(step);
    else step();
  }

  /** Ends whichever task is running: the page does not say which one it answers. */
  complete(): void {
    this.running?.end();
  }

  /** Every task fails from now on, so that nobody waits for a page that has gone with its room. */
  close(): void {
    this.isClosed = true;
    this.running?.end(this.closed(this.running.hook));
  }

  private async run(task: HookTask): Promise<void> {
    const failure = this.isClosed ? this.closed(task.hook) : await this.outcomeOf(task);
    if (!failure) return task.onComplete?.();
    log.error('CREATE TASK Catch error', failure.message);
    task.onError?.(failure);
  }

  private outcomeOf({ hook, work }: HookTask): Promise<ContainerFailure | undefined> {
    return new Promise((resolve) => {
      const timer = setTimeout(() => {
        const message = `容器任务超时 name=${this.owner.name} task=${hook}`;
        console.warn(message);
        end(this.failure(hook, message, true));
      }, CONTAINER_TIMEOUT_TIME);
      const end = (failure?: ContainerFailure): void => {
        clearTimeout(timer);
        this.running = undefined;
        resolve(failure);
      };
      this.running = { hook, end };
      try {
        work();
      } catch (error) {
        end(this.failure(hook, messageOf(error)));
      }
    });
  }

  private closed(hook: Hooks): ContainerFailure {
    return this.failure(hook, `the container ${this.owner.name} has been dropped`);
  }

  private failure(task: Hooks, message: string, timeout = false): ContainerFailure {
    const { name, sourceType } = this.owner;
    return { timeout, name, task, message, sourceType };
  }
}
