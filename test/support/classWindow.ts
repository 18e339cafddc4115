// A room window for unit tests in jsdom, with its views and its bus. Each page in it gets its own copy of the kit.
import { onTestFinished, vi } from 'vitest';
import type { ViewOptions } from '@/enum/views';

// The first page in a test file takes longer, because the modules are compiled for it.
vi.setConfig({ testTimeout: 30_000 });

type Listener = (data: unknown, extInfo: object) => void;
type Query = { id?: number; name?: string };

export interface FakeView extends ViewOptions {
  id: number;
  isShrunk?: boolean;
  /** The code that was run in the view. */
  scripts: string[];
}

export class ClassWindow {
  readonly views = new Map<number, FakeView>();
  /** All events that were sent over the bus. */
  readonly sent: { name: string; data: unknown }[] = [];
  /** What the pages wrote to the console. */
  readonly lines: string[] = [];
  private listeners: { page: number; name: string; listener: Listener }[] = [];
  private lastId = 0;

  readonly invokeMethod = {
    exitClassRoom: vi.fn(async (): Promise<unknown> => undefined),
    getContentSize: vi.fn(async (): Promise<unknown> => ({ data: [1280, 720] })),
    executeMethod: vi.fn(async (): Promise<unknown> => [{ sourceTypeName: 'H5_COMMON_UI_NEW', path: '/local' }]),
  };
  readonly clientUI = { toast: vi.fn(), dialog: vi.fn() };
  readonly bvManager = {
    createBrowserView: vi.fn(async (request: ViewOptions) =>
      this.find(request) ? { errNo: 1 } : { errNo: 0, data: this.addView(request) },
    ),
    destroyBrowserView: async (query: Query) => this.destroy(this.find(query)?.id),
    getBrowserViews: async () => ({ data: new Map([...this.views.values()].map(({ id, name }) => [id, name])) }),
    getBrowserViewInfo: async (query: Query) => ({ errNo: 0, data: this.find(query) }),
    hasBrowserView: async (query: Query) => Boolean(this.find(query)),
    executeJavaScript: async (query: Query & { code: string }) => void this.find(query)?.scripts.push(query.code),
    setMiniSizeBrowserView: async (query: Query) => this.shrink(query, true),
    setDefaultSizeBrowserView: async (query: Query) => this.shrink(query, false),
  };

  /** From here on, time passes only when the test says so. */
  constructor() {
    vi.useFakeTimers();
    for (const method of ['log', 'warn', 'error'] as const)
      vi.spyOn(console, method).mockImplementation((line: string) => void this.lines.push(line));
    onTestFinished(() => {
      vi.useRealTimers();
      vi.restoreAllMocks();
      localStorage.clear();
    });
  }

  /** Makes a view with this path, to which the modules that `load` imports belong. `more` extends its page API. */
  async page<Modules extends object>(path: string, load: () => Promise<Modules>, more: object = {}) {
    const { id } = this.addView({ name: `page_${this.lastId}` });
    const { invokeMethod, clientUI, bvManager } = this;
    const invokeEmitOn = {
      emit: (name: string, data: unknown) => this.emit(name, data, id),
      on: (name: string, listener: Listener) => this.listeners.push({ page: id, name, listener }),
    };
    Object.assign(window, {
      ZI2Dodeve: { invokeMethod, clientUI, bvManager, invokeEmitOn, __containerId__: id, ...more },
    });
    history.replaceState(null, '', path);
    vi.resetModules();
    return { id, ...(await load()) };
  }

  emit(name: string, data?: unknown, sourceID = -1): void {
    this.sent.push({ name, data });
    for (const { listener } of this.listeners.filter((one) => one.name === name))
      queueMicrotask(() => listener(structuredClone(data), { sourceID }));
  }

  /** The data of each event of this name so far. */
  heard = (name: string): unknown[] => this.sent.filter((one) => one.name === name).map(({ data }) => data);

  /** Lets this much time pass, and all messages arrive. */
  pass = (ms = 0): Promise<unknown> => vi.advanceTimersByTimeAsync(ms);

  overlays = (): FakeView[] => [...this.views.values()].filter(({ type }) => type === 'UIBV');

  addView(request: ViewOptions): FakeView {
    const view = { ...request, id: ++this.lastId, scripts: [] };
    this.views.set(view.id, view);
    return view;
  }

  destroy(id = 0): void {
    this.views.delete(id);
    this.listeners = this.listeners.filter(({ page }) => page !== id);
  }

  private find = ({ id, name }: Query): FakeView | undefined =>
    id ? this.views.get(id) : [...this.views.values()].find((view) => view.name === name);

  private shrink({ bounding, ...query }: Query & Pick<ViewOptions, 'bounding'>, isShrunk: boolean) {
    Object.assign(this.find(query) ?? {}, { isShrunk }, bounding && { bounding });
    return { errNo: 0 };
  }
}
