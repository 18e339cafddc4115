import { round } from 'lodash-es';
import { PERFROMANCE_UPLOAD_CONFIG } from '@/config/coreConfig';
import { memoryData } from '@/data/memoryData';
import { MonitorLog as log } from '@/logger';
import type { HostPage } from '@/shell';
import { errorJson } from '@/utils/errors';
import { clientProcesses } from '../system/os/usage';
import { createPoll } from '../system/os/schedule';
import { type ContainerUse, monitor } from './monitor';

/** A view, or the room window if it has no name. */
export interface Watched {
  name?: string;
  page: Pick<HostPage, 'pid' | 'isDestroyed'>;
}

export interface WatchedRoom {
  currentWindow?: Watched | null;
  browserViews: ReadonlyMap<string, { bv: Watched }>;
}

/** Regularly logs how much processor time and memory the room window, its views and its players use. */
export class RoomWatch {
  private endLooks: (() => void) | undefined;

  constructor(private readonly processes = clientProcesses) {}

  openListenTask(room: WatchedRoom): void {
    const { bwbvtime } = PERFROMANCE_UPLOAD_CONFIG;
    log.info('BWBV监听频率', bwbvtime);
    if (bwbvtime) this.listenTask(bwbvtime, room);
    else this.closeListenTask();
  }

  closeListenTask(): void {
    this.endLooks?.();
    this.endLooks = undefined;
  }

  /** `time` is the pause between the end of one measurement and the beginning of the next. */
  listenTask(time: number, room: WatchedRoom): void {
    this.closeListenTask();
    const look = async (): Promise<void> => {
      try {
        const views = [...room.browserViews.values()].map(({ bv }) => bv);
        await this.compareTask(room.currentWindow ? [room.currentWindow, ...views] : views);
      } catch (error) {
        log.error('BWBV监听CPU内存出错,', errorJson(error));
      }
    };
    this.endLooks = createPoll(look)({ status: true, during: time }, () => {});
  }

  async compareTask(containers: readonly Watched[]): Promise<void> {
    const players = (memoryData.get('PLAYER_PIDS') as string | undefined) ?? '';
    const figures = await this.processes();
    const write = (label: string, pid: number, type: ContainerUse['type'], name: string): void => {
      const found = figures.find((one) => one.pid === pid);
      if (!found) return;
      const use = { type, cpu: round(found.cpu, 2), memory: found.workingSet, name };
      log.info(`${label}${pid},${JSON.stringify(use)}`);
      monitor.containerLog(use);
    };
    log.info(`播放器PID：${players}`);
    for (const pid of String(players).split(',')) write('播放器性能：', Number(pid), 'player', 'player');
    for (const { name = '', page } of containers) {
      // A view may have closed since the list was made.
      if (!page.isDestroyed()) write('', await page.pid(), name ? 'BV' : 'BW', name);
    }
  }
}
