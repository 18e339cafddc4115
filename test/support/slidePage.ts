// Course-ware that shows a slide and the drawings on it. It runs in a real container without a browser, so that tests
// can use a fake clock.
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Container } from '@/business/container/Container';
import { ContainerManager } from '@/business/container/ContainerManager';
import { ContainerSignalManager } from '@/business/signal/containers';
import type { SignalFilter } from '@/business/signal/common/SignalFilter';
import { dataOf } from '@/business/signal/common/signalData';
import type { SignalRecord } from '@/business/signal/types';
import type { ContainerWindow } from '@/business/container/types';
import { SP_EVENT } from '@/config/businessConfig';
import { LOCAL_ORIGIN } from '@/hybrid/sharedIPC/localAddress';
import type { Sender } from '@/shell';
import { eventHub } from '@/utils/events';

/** The signals with which the teacher turns to another slide, and draws on the current one. */
export const [TURN, DRAW] = [21, 20];

const rootPath = mkdtempSync(join(tmpdir(), 'slides-'));
const signalNo = [
  { signo: TURN, type: 1 },
  { signo: DRAW, type: 0 },
];
writeFileSync(join(rootPath, 'container-signal.json'), JSON.stringify({ signalNo }));

export class SlidePage {
  slide: unknown;
  strokes: unknown[] = [];
  private answer: (hookName: string) => void = () => {};
  private readonly registry: ContainerManager;

  /** `fetch` resolves when the package of a slide is there, `think` when the page has carried out a hook. */
  constructor(
    filter: SignalFilter,
    fetch: (tid: unknown) => Promise<void> | undefined,
    private readonly think: () => Promise<void>,
  ) {
    const page = { run: async (script: string) => this.run(script), isUsable: () => true, on: () => () => {} };
    const mainWindow = {
      checkAlive: () => false,
      addBrowserView: () => ({ id: 1 }),
      getBrowserViewWebContent: () => page,
      setTopBrowserView: () => undefined,
    } as unknown as ContainerWindow;
    const messages = {
      on: (_channel: string, listener: (sender: Sender, answer: unknown) => void) => {
        const frame = { url: `${LOCAL_ORIGIN}/slides/index.html`, origin: LOCAL_ORIGIN };
        const sender = { page, mayCall: true, frame } as unknown as Sender;
        this.answer = (hookName) => listener(sender, { hookName });
        return () => undefined;
      },
    };
    this.registry = new ContainerManager((id, config) => new Container(id, config, messages));
    const manager = new ContainerSignalManager(() => ({}), this.registry, filter);
    const description = { name: 'slides', type: 1, sourceType: 81, rootPath, location: {}, mainWindow } as const;
    manager.registerContainer([{ ...description, resourcePath: '', resourceSplit: 0 }]);
    manager.addHooks({
      signalArrived: ({ signal, signalType }) => (signalType === 1 ? fetch(dataOf(signal).tid) : undefined),
      beforeSignalHandled: (_record, next) => next(),
    });
    void this.registry.addContainer(description)!.start();
    this.answer('LOAD');
    eventHub.on(SP_EVENT.SP_ON_MESSAGE, (signals: SignalRecord[]) => manager.handleSignalsWithFilter(signals));
  }

  leave(): void {
    void this.registry.reset();
  }

  private run(script: string): void {
    const triggerHook = (hook: string, params: { signoData: SignalRecord }): void => {
      void this.think().then(() => {
        if (hook === 'UPDATE') [this.slide, this.strokes] = [dataOf(params.signoData).tid, []];
        this.answer(hook);
      });
    };
    const receiveSignal = (signals: SignalRecord[]): void => {
      for (const signal of signals) this.strokes.push(dataOf(signal).stroke);
    };
    // eslint-disable-next-line @typescript-eslint/no-implied-eval -- as a page runs it
    const run = new Function('__CONTAINER_SDK__', 'receiveSignal', script) as (...globals: unknown[]) => void;
    run({ triggerHook }, receiveSignal);
  }
}
