// @offered: this file.
import { LifeCycleTaskLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';

export type Task = () => unknown;

/** After this number of failed retries, all later ones are delayed. */
const MAX_RETRY_COUNT = 3;
/** Milliseconds of this delay. */
const SLEEP_TIME = 3000;

/** How log lines begin, for tasks that run as a whole list and for those that run as a batch. */
const lines = {
  whole: { failed: '当前任务名称: ', done: '执行单个任务，当前任务名称:', doneAtOnce: '同步任务名称 ===> ' },
  batch: { failed: '当前任务:', done: '批量执行任务，当前任务:', doneAtOnce: '同步任务名称:' },
};

const isPending = (result: unknown): result is PromiseLike<unknown> =>
  typeof (result as Partial<PromiseLike<unknown>> | null | undefined)?.then === 'function';

/** Named lists of tasks. Each task runs once, but if its promise fails, it can be run again. */
export class LifeCycleTask {
  readonly taskQueue = new Map<string, Task[]>();
  readonly errorQueue: Task[] = [];
  /** Counts the failed retries of all tasks, and is never set back. */
  retryCount = 0;

  add(name: string, task: Task): void {
    this.taskQueue.set(name, [...(this.taskQueue.get(name) ?? []), task]);
  }

  async execute(name: string): Promise<void> {
    while (this.taskQueue.get(name)?.length) await this.runFirst(name, lines.whole);
  }

  /** Runs the first task of every list. */
  async batchRunTask(): Promise<void> {
    for (const name of this.taskQueue.keys()) await this.runFirst(name, lines.batch);
  }

  /** Runs each failed task once more. */
  async retryFailedTask(): Promise<void> {
    for (let task = this.errorQueue.shift(); task; task = this.errorQueue.shift()) {
      if (this.retryCount >= MAX_RETRY_COUNT) {
        retryLater(task);
        continue;
      }
      try {
        log.info('任务重试执行成功 --->', await task());
      } catch (error) {
        this.retryCount++;
        log.error('任务重试失败, 错误详情: ', errorJson(error));
      }
    }
  }

  errorTask(): Task[] {
    return this.errorQueue;
  }

  private async runFirst(name: string, says: typeof lines.whole): Promise<void> {
    const task = this.taskQueue.get(name)?.shift();
    if (!task) return;
    let result: unknown;
    try {
      result = task();
    } catch (error) {
      return log.error('同步任务失败，任务名称:', name, errorJson(error));
    }
    if (!isPending(result)) return log.info(says.doneAtOnce, name);
    try {
      await result;
      log.info(says.done, name, '执行成功');
    } catch (error) {
      this.errorQueue.push(task);
      log.error(says.failed, name, '错误, 任务收集到错误队列: ', JSON.stringify(this.errorQueue), errorJson(error));
    }
  }
}

function retryLater(task: Task): void {
  setTimeout(() => {
    Promise.resolve()
      .then(task)
      .then(
        () => log.info('3s后重试任务成功'),
        (error: unknown) => log.error('3s后重试任务失败,失败详情: ', errorJson(error)),
      );
  }, SLEEP_TIME);
}
