import { v2MonitorManage } from '@/common/monitor';
import type { BrowserViewManager } from '@/common/application/windows/views/BrowserViewManager';
import type { UITYPE } from '@/enum/clientUI';
import { CatchStatus, ContainerFlag, RegisterOtherBrowserViewType, SuccessStatus } from '@/enum/container';
import type { HostView } from '@/shell';
import { UIHubLog as log } from '@/logger';

/** The room that is open, or the last one that was. */
export type RoomWindow = { browserViewManager?: BrowserViewManager | null } | undefined;

const Z_INDEX = 900;

/** Keeps toasts and dialogs above the views of the room. */
export class UIHub {
  /** Toasts and dialogs by their ids, the oldest first. */
  private readonly overlays = new Map<number, { name: string; view: HostView; room: RoomWindow }>();
  private readonly bound = new WeakSet<BrowserViewManager>();

  /** Without a room, nothing tells the hub when to raise the overlay again. */
  create(room: RoomWindow, view: HostView, kind: UITYPE): void {
    const manager = room?.browserViewManager;
    const { id } = view.page;
    const [name, url] = [`${kind}_${id}`, view.page.url()];
    this.overlays.set(id, { name, view, room });
    if (!manager) return;
    const record = { id, name, bounding: view.bounds(), zIndex: Z_INDEX, url };
    manager.registerOtherBrowserView(RegisterOtherBrowserViewType.ADD, record);
    this.bind(manager);
    v2MonitorManage.containerUbs({ target: SuccessStatus.INIT, type: ContainerFlag.BV, extcode: '', name, id, url });
    log.info(`ui create ${name}`);
  }

  destroy(id: number, initError?: Error): void {
    const overlay = this.overlays.get(id);
    if (!overlay) return;
    const { name, room } = overlay;
    this.overlays.delete(id);
    room?.browserViewManager?.registerOtherBrowserView(RegisterOtherBrowserViewType.DESTORY, { id });
    log.info(`ui destroy ${name}`);
    if (!initError) return;
    v2MonitorManage.containerError({
      extcode: initError.message,
      catch: CatchStatus.INIT,
      type: ContainerFlag.BV,
      id,
      name,
    });
  }

  /** Raises all toasts and dialogs, the newest to the top. Those that still load stay out of sight. */
  reloadUI = (): void => {
    const shown = [...this.overlays].filter(([, { view }]) => view.isAttached());
    const ids = shown.map(([id]) => id);
    if (ids.length > 0) log.info('reloadUI', ids);
    for (const [, { name, view }] of shown) {
      view.window.attach(view);
      log.info(`ui重载成功 ${name}`);
    }
  };

  /** From now on nothing tells the hub when to raise toasts and dialogs above the views of this manager. */
  unBindEvent(manager: BrowserViewManager): void {
    if (!this.bound.delete(manager)) return;
    manager.off('TopLevelChange', this.reloadUI);
    log.info('注销注册事件');
  }

  /** It does nothing, because toasts and dialogs keep their places by themselves. @offered */
  update(): void {}

  /** Listens to each room's manager separately, because a manager announces its end only once. */
  private bind(manager: BrowserViewManager): void {
    log.info('try registerTopLevelChange ');
    if (this.bound.has(manager)) return;
    log.info('registerTopLevelChange success');
    this.bound.add(manager);
    manager.on('TopLevelChange', this.reloadUI);
    manager.once('Destroy', () => this.unBindEvent(manager));
  }
}

export const hub = new UIHub();
