import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { UNSENT } from '@/addons/natives/crashReporter';
import { UPLOAD } from '@/apis';
import { logId as idOfThisRun } from '@/config/helper';
import { urlLibRequest } from '@/common/network/simple/urlLibRequest';
import { textOf } from '@/common/network/transport/collect';
import { pack } from '@/common/system/archive';
import { remove } from '@/common/system/file/entries';
import { withNumbers } from '@/enum/answers';
import { flushLogs, HttpLog, LogLogger } from '@/logger';
import { dateFormat } from '@/utils/date';
import { errorJson } from '@/utils/errors';
import { EventName, EventRegister } from '@/utils/events';
import { filesAt, namesIn, removeOldest, removeUnchanged } from './cleaning';
import { copiedFiles, copyFiles } from './copies';
import { realSettings, type LogUploadSettings } from './settings';
import { copyStore } from './storeCopy';
import type { UploadClient } from './uploadForm';

const DAY = 86_400_000;
/** Logs that have not changed for this number of days are removed. */
const KEPT_DAYS = 8;
/** How many files and folders a client keeps that never reaches the school. These are the logs of some hundred runs. */
const MOST_ENTRIES = 1000;

/** The log id in an archive's name. Other versions of the client put it in braces. */
const idInName = /\{?\d+\}?-\d\d-\d\d-\d+/;

/** The folder whose content an archive holds. */
const folderOf = (archive: string): string => join(dirname(archive), basename(archive).replace('.zip', ''));

/** This file names the pupil whose logs the archive holds. When it is sent, a brother or sister may be signed in. */
const ownerFileOf = (archive: string): string => `${archive}.uid`;

const packContent = (folder: string, archive: string): Promise<void> =>
  pack(folder, archive, { kind: 'zip', contentOnly: true });

/** Loaded only when needed, because the package behind it would slow the start down. */
const loadForm = () => import('./uploadForm');

/** The names of folders with logs of earlier runs end with this. */
const FROM_START = '-bootstrape';
/** The copy of the persistent store among the logs of a class. */
const STORE_COPY = 'config.json';

/** A folder of logs on its way to the school. */
interface Delivery {
  folder: string;
  logId: string;
  /** Whose logs they are. */
  uid: string | number;
}

/**
 * Sends log files to the school: those of earlier runs at the start, and all of them after each class. A log stays on
 * the disk until the school has taken it, or for eight days. An archive that did not arrive is sent again under its old
 * id, so that the school can recognise an archive that it gets twice.
 */
export class LoggerHelper {
  private static instance: LoggerHelper | undefined;

  urlLibRequestInstance: UploadClient = urlLibRequest;
  /** What earlier runs have left in the log folder. */
  latestLogs: string[] = [];
  isBootstrap = true;
  historyUpload = false;
  /** Archives that have arrived and wait to be deleted. */
  uploadLogList: string[] = [];
  /** Archives that are being made or sent. */
  private readonly underWay = new Set<string>();
  private lastStamp = 0;

  constructor(private readonly settings: LogUploadSettings = realSettings) {}

  static getInstance(): LoggerHelper {
    return (this.instance ??= new LoggerHelper());
  }

  /** Runs before this run's log files exist. */
  _removeLogFileList(): void {
    const { logFolder } = this.settings;
    this.latestLogs = existsSync(logFolder) ? readdirSync(logFolder) : [];
    if (this.latestLogs.length === 0) LogLogger.info('log文件夹没有待上传的日志');
  }

  async _bootstrap(): Promise<void> {
    let earlierLogs: Promise<void> | undefined;
    try {
      this._create();
      // Developers read the logs of their last runs themselves.
      earlierLogs = this.settings.isDev ? undefined : this._action();
    } finally {
      // Classes send their logs even if the start has failed.
      this.isBootstrap = false;
    }
    const failed = (error: unknown): void => LogLogger.error('日志清理失败', error);
    const { logFolder, uploadFolder, clockConfirmed } = this.settings;
    try {
      // Expired logs are copied and sent once more before they are deleted.
      await earlierLogs;
      for (const folder of [logFolder, uploadFolder]) await removeOldest(folder, MOST_ENTRIES);
      // The client's own folders can be among the oldest.
      this._create();
    } catch (error) {
      failed(error);
    }
    // With a wrong clock, all logs can look old.
    void clockConfirmed.then(() => this._clear()).catch(failed);
  }

  /** Sends the logs of earlier runs at the start. Later, when a class ends, sends all logs and the persistent store. */
  async _action(): Promise<void> {
    const isStart = this.isBootstrap;
    const uid = this.settings.userId();
    if (!uid) {
      LogLogger.info('用户uid不存在');
      return;
    }
    const logId = this.nextStamp();
    const folder = join(this.settings.uploadFolder, `${logId}${isStart ? FROM_START : '-exitClassRoom'}`);
    if (!isStart) await this.sendAllLogs({ folder, logId, uid });
    else if (this.latestLogs.length > 0) await this.prepareEarlierLogs({ folder, logId, uid });
  }

  _create(): void {
    const { logFolder, uploadFolder, folders } = this.settings;
    for (const folder of [logFolder, uploadFolder, ...folders]) mkdirSync(folder, { recursive: true });
  }

  async _clear(): Promise<void> {
    await Promise.all([this._remove(this.settings.logFolder), this._remove(this.settings.uploadFolder)]);
    // The client still needs its own folders, even if they have been removed as unchanged.
    this._create();
  }

  async _remove(path: string): Promise<void> {
    if ((await namesIn(path)).length === 0) {
      LogLogger.info('uploadLog || log 日志列表为空,暂不清理');
      return;
    }
    await removeUnchanged(path, Date.now() - KEPT_DAYS * DAY);
  }

  /** Deletes the logs that the school has taken with this folder, except those that have changed since. */
  async _removeLocalLogs(folder: string): Promise<void> {
    const { logFolder } = this.settings;
    // Crash records are also sent separately, and stay until then.
    const taken = (await copiedFiles(logFolder, folder)).filter((path) => !path.endsWith(UNSENT));
    // On Windows, a file that is open cannot be deleted, and stays.
    await Promise.allSettled(taken.map((path) => rm(join(logFolder, path), { force: true })));
  }

  /** Sends one archive. Returns whether the school has taken it, and rejects if the answer is not JSON. */
  async _upload(path: string, logId: string): Promise<boolean> {
    const archive = basename(path).includes('.zip') ? path : `${path}.zip`;
    // Former versions of the client have left archives that name no pupil.
    const uid = await readFile(ownerFileOf(archive), 'utf8').catch(() => this.settings.userId() ?? '');
    let answer;
    try {
      const { uploadForm } = await loadForm();
      const form = await uploadForm(archive, { appOs: this.settings.appOs, logId, uid });
      answer = await this.urlLibRequestInstance._request(UPLOAD, { method: 'POST', ...form });
    } catch (error) {
      HttpLog.error(`日志上传失败，错误详情:${errorJson(error)}`);
      return false;
    }
    const result = withNumbers(JSON.parse(textOf(answer.data)) as { errNo?: unknown } | null);
    if (answer.status !== 200 || result?.errNo !== 0) {
      LogLogger.error('日志上传失败 errNo:', result?.errNo);
      return false;
    }
    LogLogger.info(`日志文件上传成功, 上传到uid: ${uid}, formatData: ${JSON.stringify(result)}`);
    const folder = folderOf(archive);
    if (folder.endsWith(FROM_START)) await this._removeLocalLogs(folder);
    this.uploadLogList.push(archive);
    LogLogger.info('this.uploadLogList ----->', JSON.stringify(this.uploadLogList));
    await this._removeUploadedFile();
    return true;
  }

  async _removeUploadedFile(): Promise<void> {
    const paths = this.uploadLogList.splice(0).flatMap((archive) => [archive, folderOf(archive), ownerFileOf(archive)]);
    await Promise.all(paths.map(remove));
  }

  /** @offered */
  _destroy(): Promise<void> {
    return this._removeUploadedFile();
  }

  /** Sends every archive that an earlier upload left behind. */
  async _historyUpload(): Promise<void> {
    if (this.historyUpload) return;
    const { uploadFolder } = this.settings;
    this.historyUpload = true;
    try {
      const left = (await this.archives()).filter((name) => !this.underWay.has(join(uploadFolder, name)));
      const uploads = left.map(async (name) => {
        const archive = join(uploadFolder, name);
        await this.cleanStore(archive);
        return this._upload(archive, idInName.exec(name)?.[0] ?? idOfThisRun);
      });
      for (const result of await Promise.allSettled(uploads)) {
        if (result.status === 'rejected') this.reportFailure(result.reason);
      }
    } finally {
      this.historyUpload = false;
    }
  }

  /** @offered */
  async _removeUnReport(): Promise<void> {
    const { logFolder } = this.settings;
    const names = (await namesIn(logFolder)).filter((name) => /fe|simple|http/.test(name));
    await Promise.all(names.map((name) => remove(join(logFolder, name))));
  }

  /** Packs an archive of a former version again, without the pupil's records: those versions packed the whole store. */
  private async cleanStore(archive: string): Promise<void> {
    const store = join(folderOf(archive), STORE_COPY);
    if (!existsSync(store)) return;
    await copyStore(store, store);
    await packContent(folderOf(archive), archive);
  }

  /** Returns the names of all complete archives. While an archive is made, its name does not end with ".zip". */
  private async archives(): Promise<string[]> {
    return (await namesIn(this.settings.uploadFolder)).filter((name) => name.endsWith('.zip'));
  }

  private async prepareEarlierLogs(delivery: Delivery): Promise<void> {
    const copied = this.removeUnpacked().then(() => this.copyLogs(this.latestLogs, delivery.folder));
    // Registered before the copy is done: the event comes only once, and a large copy may take longer than the page.
    const stop = EventRegister.RegistEvent(EventName.MainWindowReady, () => {
      stop();
      void copied.then(() => this.sendEarlierLogs(delivery)).catch((error) => this.reportFailure(error));
    });
    await copied;
  }

  /** Removes what earlier runs have copied but not packed before they ended. The logs themselves are still there. */
  private async removeUnpacked(): Promise<void> {
    const { uploadFolder } = this.settings;
    const archives = await this.archives();
    const isUnpacked = (name: string) => !archives.some((archive) => archive.startsWith(name.replace(/\.zip.*/, '')));
    await Promise.all((await namesIn(uploadFolder)).filter(isUnpacked).map((name) => remove(join(uploadFolder, name))));
  }

  private async sendEarlierLogs(delivery: Delivery): Promise<void> {
    if ((await filesAt(delivery.folder)).length === 0) return;
    await this.settings.sleep(1500);
    await this.send(delivery, () => this.settings.sleep(2000));
  }

  private async sendAllLogs(delivery: Delivery): Promise<void> {
    const { logFolder, storeFile } = this.settings;
    const { folder } = delivery;
    try {
      await flushLogs();
      await mkdir(folder, { recursive: true });
      await this.copyLogs(await namesIn(logFolder), folder);
      await copyStore(storeFile, join(folder, STORE_COPY)).catch((error) => this.reportFailure(error));
      await this.send(delivery);
    } catch (error) {
      this.reportFailure(error);
    }
  }

  /** Packs a folder and sends it. If the school takes it, the archives that did not arrive before are sent too. */
  private async send({ folder, logId, uid }: Delivery, beforeUpload?: () => Promise<void>): Promise<void> {
    const archive = `${folder}.zip`;
    this.underWay.add(archive);
    let isTaken: boolean;
    try {
      try {
        await writeFile(ownerFileOf(archive), String(uid));
        await packContent(folder, archive);
      } catch (error) {
        // The archive may have filled the disk.
        await Promise.all([folder, ownerFileOf(archive)].map(remove));
        throw error;
      }
      await beforeUpload?.();
      isTaken = await this._upload(archive, logId);
    } finally {
      this.underWay.delete(archive);
    }
    if (isTaken) await this._historyUpload();
  }

  /** Leaves out what cannot be copied, and what already waits in the archive of an earlier start. */
  private async copyLogs(names: readonly string[], folder: string): Promise<void> {
    const { logFolder, uploadFolder } = this.settings;
    const waiting = (await this.archives()).map((name) => folderOf(join(uploadFolder, name)));
    const earlier = waiting.filter((one) => one.endsWith(FROM_START));
    const held = (await Promise.all(earlier.map((one) => copiedFiles(logFolder, one)))).flat();
    const paths = (await Promise.all(names.map((name) => filesAt(logFolder, name)))).flat();
    const left = paths.filter((path) => !held.includes(path));
    for (const error of await copyFiles(left, logFolder, folder)) this.reportFailure(error);
  }

  private reportFailure(error: unknown): void {
    LogLogger.error(`日志文件压缩错误, Error: ${errorJson(error)}`);
  }

  /** Returns a new stamp for each upload, even for two within one second or after a restart. */
  private nextStamp(): string {
    const { uploadFolder } = this.settings;
    const names = existsSync(uploadFolder) ? readdirSync(uploadFolder) : [];
    let stamp: string;
    do {
      this.lastStamp = Math.max(Date.now(), this.lastStamp + 1000);
      stamp = dateFormat(this.lastStamp, 'YYYY-MM-DD-HHmmss');
    } while (names.some((name) => name.startsWith(stamp)));
    return stamp;
  }
}

export const loggerHelper = LoggerHelper.getInstance();
