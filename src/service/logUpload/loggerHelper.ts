import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { UPLOAD } from '@/apis';
import { logId as idOfThisRun } from '@/config/helper';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { pack } from '@/common/system/archive';
import { remove } from '@/common/system/file/remove';
import { flushLogs, HttpLog, LogLogger } from '@/logger';
import { dateFormat } from '@/utils/date';
import { errorJson } from '@/utils/errors';
import { EventName, EventRegister } from '@/utils/events';
import { namesIn, removeOlder, removeUnchanged } from './cleaning';
import { copyEntries, copyStore } from './copies';
import { realSettings, type LogUploadSettings } from './settings';
import type { UploadClient } from './uploadForm';

const DAY = 86_400_000;
/** Full days that an entry may lie unchanged. */
const EXPIRE = 7;

/** Where an archive's name holds its log id; other versions of the client wrote braces. */
const idInName = /\{?\d+\}?-\d\d-\d\d-\d+/;

/** The package behind it takes longer to load than the start has time for. */
const loadForm = () => import('./uploadForm');

/** Looks after the log files across runs: removes old ones, and sends earlier runs' and each class's to the school. */
export class LoggerHelper {
  private static instance: LoggerHelper | undefined;

  urlLibRequestInstance: UploadClient = urlLibRequest;
  /** What earlier runs left in the log folder. */
  latestLogs: string[] = [];
  isBootstrap = true;
  historyUpload = false;
  /** Archives that have arrived and wait to be deleted. */
  uploadLogList: string[] = [];
  private startTime = Date.now();
  private lastStamp = 0;

  constructor(private readonly settings: LogUploadSettings = realSettings) {}

  static getInstance(): LoggerHelper {
    return (this.instance ??= new LoggerHelper());
  }

  /** Runs before this run's log files exist. */
  _removeLogFileList(): void {
    const { logFolder } = this.settings;
    this.startTime = Date.now();
    this.latestLogs = existsSync(logFolder) ? readdirSync(logFolder) : [];
    if (this.latestLogs.length === 0) LogLogger.info('log文件夹没有待上传的日志');
  }

  async _bootstrap(): Promise<void> {
    let earlierLogs: Promise<void>;
    try {
      this._create();
      earlierLogs = this.settings.isDev ? this._removeLocalLogs() : this._action();
    } finally {
      // Classes send their logs also when the start has failed.
      this.isBootstrap = false;
    }
    // Expired logs are sent a last time: they are copied before they go.
    try {
      await earlierLogs;
      await this._clear();
    } catch (error) {
      LogLogger.error('日志清理失败', error);
    }
  }

  /** At start the logs of earlier runs, afterwards (when a class ends) all logs with the persistent store. */
  async _action(): Promise<void> {
    const isStart = this.isBootstrap;
    if (!this.settings.userId()) {
      LogLogger.info('用户uid不存在');
      return;
    }
    const logId = this.nextStamp();
    const folder = join(this.settings.uploadFolder, `${logId}-${isStart ? 'bootstrape' : 'exitClassRoom'}`);
    if (!isStart) await this.sendAllLogs(folder, logId);
    else if (this.latestLogs.length > 0) await this.prepareEarlierLogs(folder, logId);
  }

  _create(): void {
    const { logFolder, uploadFolder, folders } = this.settings;
    for (const folder of [logFolder, uploadFolder, ...folders]) mkdirSync(folder, { recursive: true });
  }

  async _clear(): Promise<void> {
    await Promise.all([this._remove(this.settings.logFolder), this._remove(this.settings.uploadFolder)]);
    // A folder of the client that had lain unchanged is needed all the same.
    this._create();
  }

  async _remove(path: string): Promise<void> {
    if ((await namesIn(path)).length === 0) {
      LogLogger.info('uploadLog || log 日志列表为空,暂不清理');
      return;
    }
    await removeUnchanged(path, Date.now() - (EXPIRE + 1) * DAY);
  }

  async _removeLocalLogs(): Promise<void> {
    const { logFolder } = this.settings;
    await Promise.all(this.latestLogs.map((name) => removeOlder(join(logFolder, name), this.startTime)));
  }

  /** Sends one archive. Rejects when the answer makes no sense. */
  async _upload(path: string, logId: string): Promise<void> {
    const archive = basename(path).includes('.zip') ? path : `${path}.zip`;
    const uid = this.settings.userId() ?? '';
    let answer;
    try {
      const { uploadForm } = await loadForm();
      const form = await uploadForm(archive, { appOs: this.settings.appOs, logId, uid });
      answer = await this.urlLibRequestInstance._request(UPLOAD, { method: 'POST', ...form });
    } catch (error) {
      HttpLog.error(`日志上传失败，错误详情:${errorJson(error)}`);
      return;
    }
    const result = JSON.parse(answer.data.toString()) as { errNo?: unknown } | null;
    if (answer.status !== 200 || result?.errNo !== 0) {
      LogLogger.error('日志上传失败 errNo:', result?.errNo);
      return;
    }
    LogLogger.info(`日志文件上传成功, 上传到uid: ${uid}, formatData: ${JSON.stringify(result)}`);
    this.uploadLogList.push(archive);
    LogLogger.info('this.uploadLogList ----->', JSON.stringify(this.uploadLogList));
    await this._removeUploadedFile();
  }

  async _removeUploadedFile(): Promise<void> {
    const paths = this.uploadLogList
      .splice(0)
      .flatMap((archive) => [archive, join(dirname(archive), basename(archive).replace('.zip', ''))]);
    await Promise.all(paths.map(remove));
  }

  _destroy(): Promise<void> {
    return this._removeUploadedFile();
  }

  /** Sends every archive that an earlier upload left behind. */
  async _historyUpload(): Promise<void> {
    const { uploadFolder } = this.settings;
    this.historyUpload = true;
    try {
      const archives = (await namesIn(uploadFolder)).filter((name) => name.includes('.zip'));
      const uploads = archives.map((name) =>
        this._upload(join(uploadFolder, name), idInName.exec(name)?.[0] ?? idOfThisRun),
      );
      for (const result of await Promise.allSettled(uploads)) {
        if (result.status === 'rejected') this.reportFailure(result.reason);
      }
    } finally {
      this.historyUpload = false;
    }
  }

  async _removeUnReport(): Promise<void> {
    const { logFolder } = this.settings;
    const names = (await namesIn(logFolder)).filter((name) => /fe|simple|http/.test(name));
    await Promise.all(names.map((name) => remove(join(logFolder, name))));
  }

  private async prepareEarlierLogs(folder: string, logId: string): Promise<void> {
    const copied = this.copyLogs(this.latestLogs, folder);
    // Registered at once: the event comes only once, and a large copy may take longer than the page's load.
    const stop = EventRegister.RegistEvent(EventName.MainWindowReady, () => {
      stop();
      void copied.then(() => this.sendEarlierLogs(folder, logId)).catch((error) => this.reportFailure(error));
    });
    await copied;
  }

  private async sendEarlierLogs(folder: string, logId: string): Promise<void> {
    if ((await namesIn(folder)).length === 0) return;
    await this.settings.sleep(1500);
    await this.pack(folder);
    await this.settings.sleep(2000);
    await this._upload(folder, logId);
    await this._removeLocalLogs();
  }

  private async sendAllLogs(folder: string, logId: string): Promise<void> {
    const { logFolder, storeFile } = this.settings;
    try {
      await flushLogs();
      await this.copyLogs(await namesIn(logFolder), folder);
      await copyStore(storeFile, join(folder, 'config.json')).catch((error) => this.reportFailure(error));
      await this.pack(folder);
      await this._upload(folder, logId);
    } catch (error) {
      this.reportFailure(error);
    }
  }

  /** What cannot be copied is left out. */
  private async copyLogs(names: readonly string[], folder: string): Promise<void> {
    for (const error of await copyEntries(names, this.settings.logFolder, folder)) this.reportFailure(error);
  }

  private pack(folder: string): Promise<void> {
    return pack(folder, `${folder}.zip`, { kind: 'zip', contentOnly: true });
  }

  private reportFailure(error: unknown): void {
    LogLogger.error(`日志文件压缩错误, Error: ${errorJson(error)}`);
  }

  /** Two uploads of one second are told apart by their stamps too. */
  private nextStamp(): string {
    this.lastStamp = Math.max(Date.now(), this.lastStamp + 1000);
    return dateFormat(this.lastStamp, 'YYYY-MM-DD-HHmmss');
  }
}

export const loggerHelper = LoggerHelper.getInstance();
