// What the pages of a room report of their players, and what they ask of the client's log.
import { readFile } from 'node:fs/promises';
import { sumBy } from 'lodash-es';
import { UpLoad } from '@/common/monitor';
import { systemHelper } from '@/common/system/helper';
import { nodePlayerCodeError, nodePlayerCodeUbs } from '@/enum/log';
import { host } from '@/shell';
import { flushLogs, SystemInfoLog, UbsLog } from '@/logger';
import { LOG_PATHS } from '@/logger/paths';

const PLAYER_IS_READY = 2;

const writeStep = (tag: string | undefined, message = ''): void => UbsLog.info(`<${tag}>,信息如下: ${message}, `);
const measureNow = (hi: number): void => UpLoad.startDetection({ loop: -1, extendData: { hi } });

export function nodePlayerUbs({ target }: { target?: number | string }): void {
  if (Number(target) === PLAYER_IS_READY) measureNow(7);
  writeStep(nodePlayerCodeUbs().get(Number(target)));
}

export function nodePlayerError({ catch: code, extcode }: { catch?: number | string; extcode?: string }): void {
  measureNow(-7);
  writeStep(nodePlayerCodeError().get(Number(code)), extcode);
}

/** What this run's log says of windows and views. */
export async function getSimpleLog(): Promise<string[]> {
  await flushLogs();
  const text = await readFile(LOG_PATHS.SIMPLE_LOG_PATH.location, 'utf8');
  return text.split('\n').filter((line) => /BWM|BVM/.test(line));
}

let lastLook = { at: 0, cpu: { user: 0, system: 0 } };

/** Percent of one core that the main process has used since the last question. */
function ownCpuShare(): number {
  const before = lastLook;
  const { at, cpu } = (lastLook = { at: performance.now(), cpu: process.cpuUsage() });
  const busyMs = (cpu.user + cpu.system - before.cpu.user - before.cpu.system) / 1000;
  return (busyMs / (at - before.at)) * 100;
}

/** Writes down what all of the client's processes use at this moment. */
export async function markPerfLog(extMsg: string): Promise<void> {
  const own = ownCpuShare();
  const resident = process.memoryUsage.rss() / 1024;
  // The host knows the browser's processes only.
  const all = [
    ...(await host.processes()),
    { cpu: own, workingSet: resident, peakWorkingSet: process.resourceUsage().maxRSS, privateBytes: resident },
  ];
  const megabytes = (figure: 'workingSet' | 'peakWorkingSet' | 'privateBytes'): string =>
    `${systemHelper.formatKbToMb(sumBy(all, figure))}MB;`;
  SystemInfoLog.info(
    `markPerfLog:${extMsg},自上次查询以来的CPU使用率：${sumBy(all, 'cpu').toFixed(2)}%, 参考：${own.toFixed(2)}%,` +
      `当前占用的物理内存RAM总量：${megabytes('workingSet')}已被占用的物理内存最大值：${megabytes('peakWorkingSet')}` +
      `不与其他进程共享的私有内存：${megabytes('privateBytes')}`,
  );
}
