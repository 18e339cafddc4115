import { mkdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { isEmpty, random, throttle } from 'lodash-es';
import { makeVideoPathByData } from '@/common/system/file-manager/folders';
import { inspectTree } from '@/common/system/file/fs2';
import { flushFolder, writeWhole } from '@/utils/writeWhole';
import { ILectureDownloadCodeNo as Code, LectureDownloadType } from '@/config/records/offlineLecture';
import { OfflineLog } from '@/logger';
import { diskName } from '@/shell/system/disk';
import { isObject } from '@/utils/kinds';
import { isPlainName } from '@/utils/preload';
import { BatchDownload, type BatchItem, Downloader } from '../common-down';
import { asTransferError, TransferError, type Transferred } from '../transfer';
import { diskFailure } from './diskSpace';
import { decodeM3u8, encodeM3u8, getM3U8FileNameFromURL, replaceTSList, segmentNames } from './playlist';
import { justDownloadUIConfig, justDownloadUITheme } from './sidePackages';
import { type JobCallback, type JobEvent, type LectureDownloadTask, type SidePackage, ThreadNum } from './types';

const PLAYLIST_SILENCE_MS = 10_000;
const PROGRESS_EVERY_MS = 1000;
/** Pages rely on this pause between their request and the report that the lesson has stopped. */
const STOP_AFTER_MS = 2000;

const lessonTypes: readonly number[] = [LectureDownloadType.SANLIVE, LectureDownloadType.MIXROOM];

/** Runs a step. If it fails, the error gets a message for the pupil. */
async function failsAs<Result>(words: (cause: Error) => string, step: () => Promise<Result>): Promise<Result> {
  try {
    return await step();
  } catch (cause) {
    const fault = asTransferError(cause);
    throw fault.fault === 'diskFull' ? fault : new Error(words(cause as Error), { cause });
  }
}

const isGiven = (item: SidePackage | undefined): item is SidePackage => isObject(item) && !isEmpty(item);

/**
 * Downloads one lesson: its playlist, then the missing segments. At the end it writes the playlist again with the names
 * of the files. Reports one "end" or "error", or a "stop" if it was stopped.
 */
export class LectureDownloader {
  private savedPath = '';
  /** The transfer that `stop` must end. */
  private running?: Downloader | BatchDownload;
  private needStop = false;
  private silentCallback = false;
  private readonly reportProgress = throttle((...event: JobEvent) => this.report(...event), PROGRESS_EVERY_MS);

  constructor(
    private readonly options: LectureDownloadTask,
    private readonly callback: JobCallback,
    /** The name of a folder inside the lesson's folder, if this is only one room of the lesson. */
    private readonly room = '',
  ) {}

  async start(): Promise<void> {
    const outcome = await this.downloadLesson().catch((error: Error) => this.failure(error));
    this.reportProgress.cancel();
    if (outcome) this.report(...outcome);
  }

  stop(): void {
    if (this.needStop) return;
    this.needStop = true;
    this.reportProgress.cancel();
    this.running?.stop();
    setTimeout(() => {
      this.report('stop', { id: this.options.id });
      this.silentCallback = true;
    }, STOP_AFTER_MS);
  }

  private report(...event: JobEvent): void {
    if (!this.silentCallback) this.callback(...event);
  }

  private failure(error: Error): JobEvent | undefined {
    if (this.needStop) return undefined;
    OfflineLog.error('lesson download error', this.options.id, error.message, error.cause ?? '');
    if (!(error instanceof TransferError)) return ['error', { code: Code.ProgramError, errmsg: error.message }];
    return [
      'error',
      error.fault === 'diskFull' ? diskFailure(this.options) : { code: Code.Failed, errmsg: error.message },
    ];
  }

  private async downloadLesson(): Promise<JobEvent | undefined> {
    const fileName = await this.initINSTANCE();
    const subDownloads = this.startSubDownloads();
    const playlist = await this.downloadM3u8(fileName);
    const { content, names } = await failsAs(
      () => '解密m3u8文件出错!',
      () => readPlaylist(playlist),
    );
    await this.downloadTS(names, playlist);
    if (this.needStop) return undefined;
    this.reportProgress.cancel();
    const rewritten = replaceTSList(content, (line) => names.get(line) ?? line);
    await failsAs(
      () => '下载完成，写入文件出错!',
      () => writePlaylist(playlist, rewritten),
    );
    await subDownloads;
    // The index may be on another disk. It must not list the lesson as finished before the lesson's files are written.
    await flushFolder(this.savedPath);
    const size = Math.max(this.fileSize, (await inspectTree(this.savedPath))?.size ?? 0);
    return ['end', { code: Code.SUCCESS, path: playlist.filePath, total: size, current: size }];
  }

  private get fileSize(): number {
    return Number(this.options.extInfo?.fileSize) || 0;
  }

  /** Creates the lesson's folder and returns the name of its playlist. */
  private async initINSTANCE(): Promise<string> {
    const { id, url, type, extInfo, nativeDownload } = this.options;
    OfflineLog.info('init INSTANCE', { id, url, type, uid: extInfo?.uid, nativeDownload });
    if (!lessonTypes.includes(type)) throw new Error(`no kind of lesson: ${type}`);
    const fileName = getM3U8FileNameFromURL(url);
    if (!isPlainName(fileName)) throw new Error('the address names no playlist');
    await failsAs(
      ({ message }) => `创建目录失败，${message}`,
      () => {
        if (this.room && !isPlainName(this.room)) throw new Error(`no name of a room: ${this.room}`);
        this.savedPath = join(makeVideoPathByData(extInfo?.uid, id), this.room);
        return mkdir(this.savedPath, { recursive: true });
      },
    );
    return diskName(fileName);
  }

  /** Never rejects, because the lesson can do without these packages. */
  private startSubDownloads(): Promise<unknown> {
    const { uiConfigData: ui, themeConfigData: theme } = this.options.extInfo ?? {};
    if (isGiven(ui)) OfflineLog.info('downloadUIConfig', ui);
    if (isGiven(theme)) OfflineLog.info('downloadThemeConfig', theme);
    return Promise.all([
      isGiven(ui) && justDownloadUIConfig(ui).then((uiConfig) => this.report('uiConfig', { uiConfig })),
      isGiven(theme) && justDownloadUITheme(theme).then((themeConfig) => this.report('themeConfig', { themeConfig })),
    ]);
  }

  private async downloadM3u8(fileName: string): Promise<Transferred> {
    const options = { fileName, timeout: PLAYLIST_SILENCE_MS, isHarmless: true };
    const download = new Downloader(this.options.url, this.savedPath, options);
    this.running = download;
    if (this.needStop) download.stop();
    const playlist = await download.start();
    OfflineLog.info('first m3u8 result downloaded', playlist.filePath);
    return playlist;
  }

  /** Downloads the missing segments. A file that has a segment's name is always whole. */
  private async downloadTS(names: Map<string, string>, playlist: Transferred): Promise<void> {
    const { savedPath: targetPath } = this;
    const all = [...names].map(([url, fileName]): BatchItem => ({ url, targetPath, fileName }));
    const sizes = await Promise.all(all.map(({ fileName }) => sizeOf(join(targetPath, fileName))));
    const list = all.filter((_, index) => sizes[index] === 0);
    const present = sizes.reduce((sum, size) => sum + size, 0);
    const state =
      list.length > 0
        ? `${list.length} files need download, ${all.length - list.length} files exist, exists size: `
        : 'all ts file exists exists size: ';
    OfflineLog.info(`download ts file ${all.length}, ${state}${present}`);
    if (list.length === 0 || this.needStop) return;

    const { nativeDownload } = this.options;
    const count = this.progressCounter(playlist, present);
    let failure: TransferError | undefined;
    const batch = new BatchDownload({
      nativeDownload,
      list,
      config: { parallel: nativeDownload ? ThreadNum.NATIVE : ThreadNum.NORMAL, whenErrorStop: true },
      callback(...[event, data]) {
        if (event === 'onEndSingle') count(data.downloadedSize);
        else if (event === 'onEnd') OfflineLog.info('ts download finished : ', data.length);
        else if (event === 'onError') failure = data.error;
      },
    });
    this.running = batch;
    await batch.start();
    if (!failure) return;
    OfflineLog.error('ts download error');
    throw failure;
  }

  /** Returns a function that must be called with the size of each finished segment. */
  private progressCounter({ filePath: path, totalSize }: Transferred, present: number): (bytes: number) => void {
    let current = present + totalSize;
    let firstEnd: number | undefined;
    return (bytes) => {
      current += bytes;
      // The speed is in bytes per millisecond. It cannot be measured before the second segment.
      const speed = firstEnd
        ? Math.round((current - present) / Math.max(performance.now() - firstEnd, 1))
        : random(1500);
      firstEnd ??= performance.now();
      this.reportProgress('progress', { type: 'progress', path, total: this.fileSize, current, speed });
    };
  }
}

async function sizeOf(path: string): Promise<number> {
  const found = await stat(path).catch(() => undefined);
  return found?.isFile() ? found.size : 0;
}

async function readPlaylist({ filePath, fileName }: Transferred) {
  const content = decodeM3u8({ content: await readFile(filePath, 'utf8'), filename: fileName });
  if (!content) throw new Error('decodeM3u8 content length 0');
  return { content, names: segmentNames(content) };
}

async function writePlaylist({ filePath, fileName }: Transferred, content: string): Promise<void> {
  const encoded = encodeM3u8({ content, filename: fileName });
  if (!encoded) throw new Error('encodeM3u8 content length 0');
  await writeWhole(filePath, encoded);
  OfflineLog.info('fs write done');
}
