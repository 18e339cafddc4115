// A window and its views without a browser, to test the code that manages them. It records what it is told, and no page
// ever loads. What a person can see is tested by roads.
import type { HostPage, HostView, HostWindow, HostWindows, PageEvents, Rect, WindowEvents } from '@/shell';
import { Emitter } from '@/shell/events';

let lastId = 0;

export class FakePage extends Emitter<PageEvents> {
  readonly id = ++lastId;
  readonly sent: unknown[][] = [];
  private address = '';
  private gone = false;

  url = () => this.address;
  isDestroyed = () => this.gone;
  isUsable = () => !this.gone;
  toolsOpen = () => false;
  setUserAgent = () => {};
  focus = () => {};
  endProcess = () => {};
  run = async () => {};
  send = (...message: unknown[]) => void this.sent.push(message);

  async load(url: string): Promise<void> {
    this.address = url;
  }

  async loadFile(path: string, { search = '' } = {}): Promise<void> {
    this.address = `${path}?${search}`;
  }

  destroy(): void {
    this.gone = true;
  }

  crash(): void {
    this.gone = true;
    this.emit('gone', { reason: 'crashed', exitCode: 1 });
  }
}

export class FakeWindow extends Emitter<WindowEvents> {
  readonly id = ++lastId;
  readonly page = new FakePage();
  size: [width: number, height: number] = [800, 600];
  moved: Partial<Rect> | undefined;
  private order: HostView[] = [];
  private gone = false;

  views = () => this.order;
  isDestroyed = () => this.gone;
  whenClosed = async () => {};
  endPageFullScreen = () => {};
  contentSize = () => this.size;
  setBounds = (bounds: Partial<Rect>) => void (this.moved = bounds);

  createView(): HostView {
    const page = new FakePage();
    let rect: Rect = { x: 0, y: 0, width: 0, height: 0 };
    const view: Partial<HostView> = {
      page: page as unknown as HostPage,
      window: asWindow(this),
      isAttached: () => this.order.includes(view as HostView),
      bounds: () => rect,
      setBounds: (bounds) => void (rect = bounds),
      keepShare: () => {},
      letClicksThrough: () => {},
      destroy: () => page.destroy(),
    };
    return view as HostView;
  }

  attach(view: HostView): void {
    this.order = [...this.order.filter((other) => other !== view), view];
  }

  detach(view: HostView): void {
    this.order = this.order.filter((other) => other !== view);
  }

  setOrder(views: HostView[]): void {
    const shown = views.filter((view) => this.order.includes(view));
    this.order = [...this.order.filter((view) => !shown.includes(view)), ...shown];
  }

  close(): void {
    let isRefused = false;
    this.emit('close', { preventDefault: () => (isRefused = true) });
    if (!isRefused) this.destroy();
  }

  destroy(): void {
    this.gone = true;
  }
}

export const asWindow = (window: FakeWindow): HostWindow => window as unknown as HostWindow;

/** A host whose `create` always returns this window. */
export const windowsWith = (window: FakeWindow): HostWindows =>
  ({ create: () => asWindow(window) }) as Partial<HostWindows> as HostWindows;
