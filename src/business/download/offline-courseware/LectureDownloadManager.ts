import { once } from 'lodash-es';
import { isPagesInstaller } from '@/business/upgrade/installer';
import type { PageBus } from '@/common/system/file-manager';
import { getOfflineVideoPath } from '@/common/system/file-manager/folders';
import { isInReach, isOnOwnDisk } from '@/common/system/file-manager/reach';
import { APP_GLOBAL_EVENTS, OFFLINE_EVENT } from '@/config/businessConfig';
import {
  IInnerDownloadChannel as Word,
  ILectureDownloadCodeNo as Code,
  ILectureDownloadListStatus as Status,
  LectureDownloadType,
} from '@/config/records/offlineLecture';
import { localData } from '@/data/localData';
import { IpcMainHandleChannel } from '@/enum/ipc';
import { waitingLesson } from '@/enum/storeKeys';
import { OfflineLog } from '@/logger';
import { eventHub } from '@/utils/events/eventHub';
import { isObject } from '@/utils/kinds';
import { messageOf } from '@/utils/errors';
import type { SimpleNodeDownload } from '../common-down';
import { checkDiskSpace, DISK_MIN_SIZE, diskFailure } from './diskSpace';
import { LectureDownloader } from './LectureDownloader';
import { LessonStates } from './LessonStates';
import { reportMetric } from './metric';
import { removeOldRecordings } from './oldRecordings';
import { justDownloadNormal, justDownloadNotes } from './plainFiles';
import { prepareOfflineRoot } from './prepare';
import { RoomsDownloader, roomsOfTask } from './RoomsDownloader';
import type { JobCallback, JobEvent, LectureDownloadTask, NotesRequest } from './types';

const CHANNEL = IpcMainHandleChannel.IpcLectureDownloadChannel;

/** An event of a lesson's job, as it is sent over the event hub. */
export interface JobResponse {
  id: string;
  event: JobEvent[0];
  eventData: JobEvent[1];
  origin: LectureDownloadTask;
  /** Ends the job. Only the first call has an effect. */
  next: () => void;
}

interface RunningJob {
  id: string;
  instance: LectureDownloader | RoomsDownloader;
  hasPaused: boolean;
  startTime: number;
}

/**
 * An earlier home application does not know that a later one has left a part of the lesson in the store, and requests the
 * lesson without it.
 */
function completed(request: LectureDownloadTask): LectureDownloadTask {
  const left = localData.get<object>(waitingLesson(request.extInfo?.uid, request.id));
  return left ? { ...request, extInfo: { ...left, ...request.extInfo } } : request;
}

/** Runs the downloads of the home page. Lessons wait in a queue; plain files and course material do not. */
export class LectureDownloadManager {
  private readonly states = new LessonStates();
  /** The waiting lessons, in the order of arrival. Each is here only once, with its latest request. */
  private readonly downloadQueue = new Map<string, LectureDownloadTask>();
  private isBusy = false;
  private running?: RunningJob;
  private readonly besideQueue = new Map<string, SimpleNodeDownload>();
  private subscriptions: (() => void)[] = [];

  constructor(
    private readonly bus: PageBus,
    private readonly freeMegabytes = checkDiskSpace,
  ) {}

  /** Prepares the folders and the index. Requests that arrive before that wait, and keep their order. */
  _start(): Promise<void> {
    const ready = prepareOfflineRoot().catch((error: unknown) => OfflineLog.error('init failed', error));
    this.bus.onMainMessage((name, request) => (name === CHANNEL ? ready.then(() => this.take(request)) : undefined));
    this.subscriptions = [
      eventHub.on(OFFLINE_EVENT.OFF_JOB_RESPONSE, (response?: JobResponse) => this.downloadEventProxy(response)),
      eventHub.on(OFFLINE_EVENT.OFF_NEED_STOP, (isNeeded: unknown) => void (isNeeded && this.setAllStop())),
      eventHub.on(APP_GLOBAL_EVENTS.APP_QUIT, () => this.setAllStop()),
    ];
    return ready;
  }

  /** @offered */
  _close(): void {
    this.setAllStop();
    for (const off of this.subscriptions.splice(0)) off();
  }

  startDownload(asked: LectureDownloadTask): void {
    if (asked.type === LectureDownloadType.NORMAL) return this.startPlainFile(asked);
    const request = completed(asked);
    const id = String(request.id);
    OfflineLog.info('Starting download ', id);
    this.states.initIDStatus(id, request);
    this.downloadQueue.set(id, request);
    this.runQueue();
  }

  async downloadNotes(request: NotesRequest): Promise<void> {
    const { _nid } = request;
    const started = await justDownloadNotes(request, (...[event, data]) => {
      if (event === 'progress') this.replyProgress({ ...data, _nid });
      if (event === 'end') this.replyDone({ ...data, _nid });
      if (event === 'end' || event === 'error') this.besideQueue.delete(_nid);
    });
    if (started?.instance) this.besideQueue.set(_nid, started.instance);
  }

  /** Pauses a lesson. If it is running, the page gets a "stop"; a lesson in the queue does not report now. */
  handleNowPause(id: string, status: Status = Status.USERPAUSE): void {
    OfflineLog.info('handleNowPause', id, status);
    // The status does not show whether the lesson is running: it is PENDING again if a page has asked for it once more.
    if (this.running?.id === id && this.states.statusOf(id) !== Status.FINISH) {
      this.running.hasPaused = true;
      this.running.instance.stop();
    }
    this.states.updateIDStatus(id, status);
  }

  setAllStop(): void {
    for (const id of [Status.PENDING, Status.ING].flatMap(this.states.idsWith)) this.handleNowPause(id, Status.STOP);
    for (const download of this.besideQueue.values()) download.stop();
    this.besideQueue.clear();
  }

  private take(request: unknown): unknown {
    const { event, data } = request as { event: string; data: unknown };
    if (!isObject(data)) throw new TypeError(`${event} without its data`);
    if (event === Word.JSAPI_MAIN_RENDER_STARTDOWNLOAD) return this.startDownload(data as never);
    if (event === Word.JSAPI_MAIN_RENDER_STOPDOWNLOAD) return this.handleNowPause(String(data.id));
    if (event === Word.JSAPI_MAIN_RENDER_DOWNLOADNOTES) return this.downloadNotes(data as never);
    return undefined;
  }

  private startPlainFile(request: LectureDownloadTask): void {
    const { id, url, path } = request;
    // If the same file is already being fetched, that download also serves this request.
    const key = [id, url, path].join();
    if (this.besideQueue.has(key)) return;
    const download = justDownloadNormal(request, (...[event, data]) => {
      if (event === 'progress') return this.replyProgress({ ...data, id });
      this.besideQueue.delete(key);
      // The page that updates the client reads `result`.
      if (event === 'end') this.replyDone({ ...data, id, result: 0 });
      else if (event === 'error' && isPagesInstaller(path)) this.replyDone({ ...data, id });
    });
    if (download) this.besideQueue.set(key, download);
  }

  private runQueue(): void {
    const [first] = this.downloadQueue;
    if (this.isBusy || !first) return;
    this.downloadQueue.delete(first[0]);
    this.isBusy = true;
    const next = once(() => {
      this.isBusy = false;
      this.running = undefined;
      this.runQueue();
    });
    void this.startOne(...first, next);
  }

  private async startOne(id: string, origin: LectureDownloadTask, next: () => void): Promise<void> {
    const post: JobCallback = (...[event, eventData]) => {
      eventHub.emit(OFFLINE_EVENT.OFF_JOB_RESPONSE, { id, event, eventData, next, origin } satisfies JobResponse);
    };
    let isOnDrive: boolean;
    try {
      const video = getOfflineVideoPath();
      if (!(await isInReach(video))) throw new Error('保存课程的磁盘未连接');
      isOnDrive = !(await isOnOwnDisk(video));
      await removeOldRecordings(origin);
    } catch (error) {
      return post('error', { code: Code.ProgramError, errmsg: messageOf(error) });
    }
    const status = this.states.statusOf(id);
    if (status === Status.STOP) return next();
    if (status === Status.USERPAUSE)
      return post('error', { ...origin, code: Code.UserPause, errmsg: '用户主动停止下载' });
    if (this.freeMegabytes() < DISK_MIN_SIZE) return post('error', diskFailure(origin));
    this.states.begin(id, origin, isOnDrive);
    const Job = roomsOfTask(origin).length > 0 ? RoomsDownloader : LectureDownloader;
    this.running = { id, instance: new Job(origin, post), hasPaused: false, startTime: performance.now() };
    void this.running.instance.start();
  }

  private downloadEventProxy(response?: JobResponse): void {
    // Pages can emit any event on the hub. Theirs has no function `next`.
    if (typeof response?.next !== 'function') return;
    const { id, origin, next } = response;
    const [event, data] = [response.event, response.eventData] as JobEvent;
    switch (event) {
      case 'progress':
        this.replyProgress({ id: origin.id, ...data });
        return this.states.progress(id, data);
      case 'uiConfig':
      case 'themeConfig':
        return this.states.addLook(id, data);
      case 'end':
        // A reloaded page asks again for a lesson that is running. A second run would damage the finished playlist.
        if (String(this.downloadQueue.get(id)?.extInfo?.uid) === String(origin.extInfo?.uid))
          this.downloadQueue.delete(id);
        this.states.updateIDStatus(id, Status.FINISH, data);
        this.replyDone({ id: origin.id, errmsg: '下载完成', ...data });
        return void this.metric(origin, data.total).then(next);
      case 'error':
        this.states.updateIDStatus(id, Status.ERROR, { code: data.code, errmsg: data.errmsg });
        this.replyDone({ id: origin.id, ...data });
        return next();
      case 'stop':
        this.reply(Word.JSAPI_SUB_STOP_RECALL, { code: Code.SUCCESS, id: origin.id });
        return next();
    }
  }

  private async metric(request: LectureDownloadTask, bytes: number): Promise<void> {
    const { running } = this;
    if (!running || running.hasPaused || request.nativeDownload === undefined) OfflineLog.info('no metric', request.id);
    else await reportMetric(request, running.startTime, bytes);
  }

  private replyProgress(fields: object): void {
    this.reply(Word.JSAPI_SUB_PROGRESS_RECALL, { code: Code.SUCCESS, type: 'progress', speed: 1000, ...fields });
  }

  private replyDone(fields: object): void {
    this.reply(Word.JSAPI_SUB_DONE_RECALL, { code: Code.SUCCESS, ...fields, type: 'done' });
  }

  private reply(subEvent: Word, data: object): void {
    try {
      this.bus.send2RenderProcess(CHANNEL, { event: Word.JSAPI_RECALL, data: { subEvent, data } }, {});
    } catch (error) {
      OfflineLog.error('send2JSAPI', error);
    }
  }
}
