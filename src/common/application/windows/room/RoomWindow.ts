/*
 * Holds the window of a room and sends monitoring entries about it. Subclasses read the window
 * through a getter that throws while there is none, whereas monitorLog also works without one.
 */
import { type CatchStatus, ContainerFlag, MainWindowOptions } from '@/enum/container';
import type { HostWindow } from '@/shell';
import { type FlowHookId, v2MonitorManage } from '@/common/monitor';

/** The window of a room and what the school's monitoring hears of it. */
export abstract class RoomWindow {
  currentWindow: HostWindow | undefined;

  monitorLog(isSuccess: boolean, period: CatchStatus, text: string, window = this.currentWindow): void {
    const common = { type: ContainerFlag.BW, extcode: text, name: MainWindowOptions.NAME };
    // The success entry takes its id and address from the window, so a success without a window
    // goes out as an error entry.
    if (isSuccess && window)
      v2MonitorManage.containerUbs({ ...common, target: period, id: window.id, url: window.page.url() });
    else v2MonitorManage.containerError({ ...common, catch: period });
  }

  performanceTrack(hookid: FlowHookId): void {
    v2MonitorManage.perfomaceForBWBV({ hookid, name: 'BW', type: '' });
  }

  /** Fails while the room has none. */
  protected get window(): HostWindow {
    if (!this.currentWindow) throw new Error('the room has no window');
    return this.currentWindow;
  }
}
