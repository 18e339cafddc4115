// A room window without a browser whose containers' pages really run the scripts that they are sent.
// A test that uses it mocks `pageScripts`: bootstrap scripts are there only once they are built.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { runInNewContext } from 'node:vm';
import { onTestFinished, vi } from 'vitest';
import { Container, type ContainerConfig, ContainerManager, SignalContainerManager } from '@/business/container';
import MainWindow from '@/common/application/windows/room/MainWindowManager';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host, type Sender } from '@/shell';
import { type FakePage, FakeWindow, windowsWith } from './fakeWindow';

/** Lets all happen that needs no time. */
export const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

/** A package folder that consumes these signals: their consume types by their numbers. */
export function packageFolder(signals: Record<number, number | string> | string): string {
  const parent = host.app.path('temp');
  mkdirSync(parent, { recursive: true });
  const folder = mkdtempSync(join(parent, 'package-'));
  const signalNo = Object.entries(signals).map(([signo, type]) => ({ signo, type }));
  writeFileSync(
    join(folder, 'container-signal.json'),
    typeof signals === 'string' ? signals : JSON.stringify({ signalNo }),
  );
  return folder;
}

export class ContainerRoom {
  readonly window = new MainWindow(
    { switchStage: async () => {}, resetContainers: async () => {} },
    windowsWith(new FakeWindow()),
  );
  /** Who listens for one-way answers. */
  readonly listeners = new Set<(sender: Sender, answer: unknown) => void>();
  readonly registry = new ContainerManager(
    (id, config) =>
      new Container(id, config, {
        on: (_channel, listener) => (this.listeners.add(listener), () => void this.listeners.delete(listener)),
      }),
  );
  readonly facade = new SignalContainerManager(this.registry);
  /** What the pages have been told, in order: a hook's name, "signals" or "recover". */
  readonly calls: { name: string; call: string; value: unknown }[] = [];
  /** Hooks that no page answers by itself. */
  readonly silent = new Set<string>();

  /** Turns the clock into a fake one. */
  constructor() {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
    onTestFinished(() => void vi.useRealTimers());
    studentAppConfig._bootstrap();
    const { window } = this;
    window.createBrowserWindow();
    window.addBrowserView({ name: 'room' });
    const add = window.addBrowserView.bind(window);
    window.addBrowserView = (options) => {
      const view = add(options);
      this.playPage(options.name);
      return view;
    };
  }

  config = (name: string, more: Partial<ContainerConfig> = {}): ContainerConfig => ({
    name,
    type: 1,
    sourceType: 106,
    rootPath: '/course',
    location: {},
    mainWindow: this.window,
    ...more,
  });

  page = (name: string): FakePage => this.window.getBrowserViewWebContent({ name }) as unknown as FakePage;

  views = async (): Promise<string[]> => (await this.window.getBrowserViews()).map(({ name }) => name);

  /** The calls since the last look. */
  told = (): string[] => this.calls.splice(0).map(({ call }) => call);

  answer(page: FakePage, hookName: string): void {
    for (const listener of [...this.listeners]) listener({ page } as unknown as Sender, { hookName });
  }

  /** An event of a view's page for the main process. */
  ask(name: string, event: string, data: unknown): void {
    this.window.send2MainProcess(event, data, { sourceContainer: 'browserView', sourceID: this.page(name).id });
  }

  /** What a view's page has got on a channel. */
  sent = (name: string, channel: string): unknown[] =>
    this.page(name).sent.flatMap(([on, data]) => (on === channel ? [data] : []));

  private playPage(name: string): void {
    const page = this.page(name);
    const keep = (call: string, value: unknown) =>
      this.calls.push({ name, call, value: value && (JSON.parse(JSON.stringify(value)) as unknown) });
    const answerSoon = (hook: string) => this.silent.has(hook) || queueMicrotask(() => this.answer(page, hook));
    const globals = {
      __CONTAINER_SDK__: { triggerHook: (hook: string, params: unknown) => (keep(hook, params), answerSoon(hook)) },
      receiveSignal: (list: unknown) => keep('signals', list),
      signalRecover: (list: unknown) => keep('recover', list),
    };
    Object.assign(page, { run: async (script: string) => void runInNewContext(script, globals) });
    answerSoon('LOAD');
  }
}
