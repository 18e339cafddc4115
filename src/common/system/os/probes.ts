// Whether other machines can be reached, and how fast.
import { spawn } from 'node:child_process';
import { buffer } from 'node:stream/consumers';
import { exchange } from '@/common/network/transport/exchange';
import { serviceHosts } from '@/apis';
import { SystemPerformanceLog } from '@/logger';
import { host as browser } from '@/shell';
import { consoleDecoder, systemProgram } from '@/shell/system/windows';
import { isWindows } from '@/utils/platform';

/** Sites of the school. All of them answer when the network is fine. */
export const probeSites: readonly string[] = [
  serviceHosts.main,
  serviceHosts.teaching,
  serviceHosts.teaching2,
  serviceHosts.notice,
].map((name) => `http://${name}/`);

export interface SiteCheck {
  url: string;
  /** The site has answered, and not with an error. */
  ok: boolean;
  /** Milliseconds until the answer began. */
  ms: number;
}

/** A site that stays silent for this long counts as one that does not answer. */
const PATIENCE_MS = 3000;

/** Asks a site for its page. Never fails; without a network it does not even ask. */
export async function checkSite(url: string): Promise<SiteCheck> {
  const began = performance.now();
  const result = (ok: boolean): SiteCheck => ({ url, ok, ms: Math.round(performance.now() - began) });
  if (!browser.network.isOnline()) return result(false);
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    const answer = await exchange({ url: new URL(url), method: 'GET', headers: {}, signal });
    answer.on('error', () => undefined).destroy();
    return result((answer.statusCode ?? 500) < 400);
  } catch {
    return result(false);
  }
}

export interface PingRecord {
  /** The host as the caller gave it. */
  host: string;
  /** Average round trip in milliseconds; 0 until it is known. */
  time: number;
  /** Lost packets in percent; 0 until it is known. */
  lost: number;
  /** Whether the program has ended without an error. */
  success: boolean;
}

const log = SystemPerformanceLog;
const withoutBlanks = (text: string): string => text.replace(/\s/g, '');

/** Reads loss and average time from the statistics at the end of the output. It understands only the Chinese ones. */
function readStatistics(text: string, record: PingRecord): void {
  const at = text.indexOf('统计信息');
  if (at < 1) return;
  const statistics = text.slice(at);
  const lost = /\((.*?)%/.exec(statistics)?.[1];
  const time = /平均=(\d+)ms/.exec(statistics)?.[1];
  if (lost !== undefined && !Number.isNaN(Number(lost))) record.lost = Number(lost);
  if (time) record.time = Number(time);
}

/** The log lines of a ping; callers have different ones. */
export interface PingLines {
  begun(host: string): string;
  output(host: string, text: string): string;
  notStarted(host: string, error: NodeJS.ErrnoException): string;
  failed(host: string, code: number | null): string;
  ended?(host: string): string;
  closed(host: string, code: number | null): string;
}

const usualLines: PingLines = {
  begun: (host) => `开始ping 检查, ping host/url为: ${host}`,
  output: (host, text) => `${host} ping task response data: ${withoutBlanks(text)}`,
  notStarted: (host, { message }) => `${host} ping task 错误, error code: ${message}`,
  failed: (host, code) => `${host} ping task 错误, exit code: ${code}`,
  closed: (host, code) => `${host} ping task 关闭, close code: ${code}`,
};

/** Sends ten echo requests. Never fails: the record says how it went. */
export function ping(host: string, lines = usualLines): Promise<PingRecord> {
  log.info(lines.begun(host));
  const record: PingRecord = { host, time: 0, lost: 0, success: false };
  const decoder = consoleDecoder();
  let output = '';
  return new Promise((done) => {
    const task = spawn(isWindows ? systemProgram('ping.exe') : 'ping', [host, isWindows ? '-n' : '-c', '10'], {
      windowsHide: true,
    });
    task.stdout.on('data', (chunk: Buffer) => {
      const text = decoder.decode(chunk, { stream: true });
      log.info(lines.output(host, text));
      // The statistics may come in several pieces.
      output += withoutBlanks(text);
      readStatistics(output, record);
    });
    task.on('error', (error) => {
      log.error(lines.notStarted(host, error));
      done(record);
    });
    // Output may still come after the program has ended, so this waits for "close".
    task.on('close', (code) => {
      log.info(lines.closed(host, code));
      if (!task.pid) return;
      if (code === 0) {
        record.success = true;
        log.info(`${host}，丢包率：${record.lost}`);
        log.info(`${host}，ping时间平均值：${record.time}`);
      } else {
        log.error(lines.failed(host, code));
      }
      if (lines.ended) log.info(lines.ended(host));
      done(record);
    });
  });
}

/** Health records wait for the route. With a program that never ends, more and more of them would wait. */
const ROUTE_WITHIN_MS = 120_000;

function followRoute(host: string) {
  const signal = AbortSignal.timeout(ROUTE_WITHIN_MS);
  const program = isWindows ? systemProgram('tracert.exe') : 'traceroute';
  return spawn(program, ['-d', host], { windowsHide: true, signal });
}

/** Returns all that the route's program writes, however it ends. @offered */
export const wholeRoute = (host: string): Promise<Buffer> =>
  buffer(followRoute(host).on('error', () => undefined).stdout);

/** Returns the time at the start of the route's last piece of output, for example "12ms", or null without one. */
export function tracert(host: string): Promise<string | null> {
  log.info(`健康度检查, task: ${host}`);
  return new Promise((done) => {
    const task = followRoute(host);
    task.stdout.on('data', (chunk: Buffer) => {
      const text = consoleDecoder().decode(chunk);
      if (text.indexOf('跟踪完成') > 0) done(/^\d+ms/.exec(withoutBlanks(text))?.[0] ?? null);
    });
    task.on('error', (error) => {
      log.error(`健康度检查错误, error code: ${error.message}`);
      done(null);
    });
    task.on('exit', (code) => log.error(`健康度检查退出 exit code: ${code}`));
    task.on('close', (code) => {
      log.error(`健康度检查关闭 close code: ${code}`);
      done(null);
    });
  });
}
