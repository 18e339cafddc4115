// @offered: this file.

export interface SeriesTask {
  name: string;
  work: () => unknown;
}

/** A queue whose tasks run one after another. */
export class AsyncSeriesTask {
  private readonly taskQueue: SeriesTask[] = [];
  private running = false;
  private runningTask: SeriesTask | null = null;

  get isRunning(): boolean {
    return this.running;
  }

  get currTask(): SeriesTask | null {
    return this.runningTask;
  }

  add(name: string, work: () => unknown): void {
    this.taskQueue.push({ name, work });
  }

  /** Adds a task before all that wait. */
  addFirst(name: string, work: () => unknown): void {
    this.taskQueue.unshift({ name, work });
  }

  /** Returns true when the queue is empty, and false at once when it is running already. */
  async run(): Promise<boolean> {
    if (this.running) return false;
    this.running = true;
    for (let task = this.taskQueue.shift(); task; task = this.taskQueue.shift()) {
      this.runningTask = task;
      try {
        await task.work();
      } catch (error) {
        console.error(error);
      }
    }
    this.runningTask = null;
    this.running = false;
    return true;
  }
}
