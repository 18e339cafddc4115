import { once } from 'node:events';
import { availableParallelism } from 'node:os';
import type { Worker } from 'node:worker_threads';
import { openWorker } from '../openWorker';
import type { Job, Outcome } from './jobs';

interface Task {
  job: Job;
  done: (value: Outcome['value']) => void;
  fail: (error: unknown) => void;
}

/** How many archives, or parts of them, are worked on at once. Half of the machine is left to the class. */
export const mostWorkers = Math.min(4, Math.ceil(availableParallelism() / 2));

/** Without this limit, each thread would keep tens of megabytes that it no longer needs. */
const resourceLimits = { maxYoungGenerationSizeMb: 8 };

/** A worker without work ends after this time, in ms. */
const patience = 10_000;

/** The threads that pack and unpack. They start when they are needed, and do not keep the process from ending. */
class Workers {
  private readonly idle = new Map<Worker, NodeJS.Timeout>();
  private busy = 0;
  private readonly waiting: Task[] = [];

  run(job: Job): Promise<Outcome['value']> {
    return new Promise((done, fail) => {
      this.waiting.push({ job, done, fail });
      this.next();
    });
  }

  private next(): void {
    const task = this.busy < mostWorkers ? this.waiting.shift() : undefined;
    if (!task) return;
    this.busy++;
    void this.work(task.job)
      .then(task.done, task.fail)
      .finally(() => {
        this.busy--;
        this.next();
      });
  }

  private async work(job: Job): Promise<Outcome['value']> {
    const worker = this.take();
    // This fails if the thread itself fails, for example because it is out of memory.
    const answer = once(worker, 'message');
    worker.postMessage(job);
    const [{ value, error }] = (await answer) as [Outcome];
    this.keep(worker);
    if (error) throw Object.assign(new Error(error.message), error);
    return value;
  }

  private take(): Worker {
    const [free] = this.idle.keys();
    if (free) {
      this.forget(free);
      free.ref();
      return free;
    }
    const worker = openWorker('common/system/archive/archive', { resourceLimits });
    worker.on('error', () => this.forget(worker));
    return worker;
  }

  private keep(worker: Worker): void {
    worker.unref();
    const end = (): void => {
      this.forget(worker);
      void worker.terminate();
    };
    this.idle.set(worker, setTimeout(end, patience).unref());
  }

  private forget(worker: Worker): void {
    clearTimeout(this.idle.get(worker));
    this.idle.delete(worker);
  }
}

export const workers = new Workers();
