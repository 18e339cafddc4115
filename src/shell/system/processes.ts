import type { Pipe } from '../browser/pipe';
import type { Page } from '../pages/page';
import type { ProcessFigures } from '../types';
import { lookAtMemory } from './memory';
import type { Traces } from './traces';

const kinds: Record<string, ProcessFigures['type']> = { browser: 'browser', renderer: 'page', GPU: 'gpu' };

export class Processes {
  private before = new Map<number, { time: number; cpu: number }>();

  constructor(private readonly pipe: Pipe) {}

  async figures(): Promise<ProcessFigures[]> {
    const [{ processInfo }, memoryOf] = await Promise.all([
      this.pipe.send('SystemInfo.getProcessInfo'),
      lookAtMemory(),
    ]);
    const now = performance.now() / 1000;
    const next = new Map<number, { time: number; cpu: number }>();
    const figures = processInfo.map(({ id, type, cpuTime }) => {
      const last = this.before.get(id);
      next.set(id, { time: now, cpu: cpuTime });
      const cpu = last && now > last.time ? ((cpuTime - last.cpu) / (now - last.time)) * 100 : 0;
      return { pid: id, type: kinds[type] ?? 'utility', cpu: Math.max(0, cpu), ...memoryOf(id) };
    });
    this.before = next;
    return figures;
  }
}

/**
 * Finds the process that shows a page. Only a trace tells it, and the browser makes one trace at a time: it is asked
 * once for each document.
 */
export class PageProcesses {
  private readonly known = new WeakMap<Page, { url: string; pid: Promise<number> }>();

  constructor(
    private readonly pipe: Pipe,
    private readonly traces: Traces,
  ) {}

  pidOf(page: Page): Promise<number> {
    const url = page.url();
    const present = this.known.get(page);
    if (present?.url === url) return present.pid;
    const pid = this.traces.inTurn(() => this.trace(page)).catch(() => 0);
    this.known.set(page, { url, pid });
    const forget = (): void => {
      if (this.known.get(page)?.pid === pid) this.known.delete(page);
      for (const end of ends) end();
    };
    const ends = [page.once('gone', forget), page.once('navigated', forget)];
    // On a busy machine a trace may miss the page. Then the next call tries again.
    void pid.then((found) => found || forget());
    return pid;
  }

  private async trace(page: Page): Promise<number> {
    // A page that is still being made has no session. The trace would cover the whole browser, and never be ended.
    if (!page.session) return 0;
    let pid = 0;
    const offCollected = this.pipe.on('Tracing.dataCollected', ({ value }) => {
      for (const { args } of value as TraceEvent[])
        for (const frame of args?.data?.frames ?? []) if (frame.frame === page.targetId) pid = frame.processId ?? pid;
    });
    const listeners = [offCollected];
    // If the page ends during its trace, the trace never completes, and all later ones would wait for it.
    const complete = new Promise<unknown>((done) => {
      listeners.push(
        this.pipe.on('Tracing.tracingComplete', done),
        page.once('destroyed', () => done(null)),
      );
    });
    try {
      // Without the exclusion every process would record its usual categories too, perhaps just as a player starts.
      const traceConfig = { includedCategories: ['disabled-by-default-devtools.timeline'], excludedCategories: ['*'] };
      await this.pipe.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig }, page.session);
      await this.pipe.send('Tracing.end', undefined, page.session);
      await complete;
    } finally {
      for (const off of listeners) off();
    }
    return pid;
  }
}

interface TraceEvent {
  args?: { data?: { frames?: { frame: string; processId?: number }[] } };
}
