import type { JobResponse } from '@/business/download/offline-courseware/LectureDownloadManager';
import type { JobEvent, LectureDownloadTask } from '@/business/download/offline-courseware/types';
import { OFFLINE_EVENT } from '@/config/businessConfig';
import { ILectureDownloadCodeNo as Code } from '@/config/records/offlineLecture';
import { eventHub } from '@/utils/events/eventHub';
import { lessonDownloads } from '../v1/homePageServices';
import { type Answer, DownloadResult, type DownloadStart } from './requests';

interface Run {
  start: DownloadStart;
  request: LectureDownloadTask;
}

const resultOf = (code: number): number => {
  if (code === Code.DISKError) return DownloadResult.DISK_FULL;
  return code === Code.UserPause ? DownloadResult.PAUSED : DownloadResult.FAILED;
};

/** Lessons that a page downloads. They wait in the same queue as those of the home page. */
export class LessonDownloads {
  private readonly runs = new Map<string, Run>();
  private readonly unsubscribe = eventHub.on(OFFLINE_EVENT.OFF_JOB_RESPONSE, (response?: JobResponse) => {
    // Pages can raise any event of the hub, but only the queue's own events carry a job.
    if (typeof response?.next === 'function') this.hear(response);
  });

  constructor(private readonly answer: Answer) {}

  async start(start: DownloadStart): Promise<void> {
    const { id, type, url = '', onProgressCallback: _progress, onFinishedCallback: _finished, ...extInfo } = start;
    const request = { type: Number(type), id: String(id), url, extInfo };
    this.runs.set(request.id, { start, request });
    (await lessonDownloads()).startDownload(request);
  }

  /**
   * Pauses a lesson; it continues from there when it is started again. A reloaded page may pause lessons that it
   * started before.
   */
  async stop(id: string): Promise<void> {
    const run = this.runs.get(id);
    if (run) this.finish(run, DownloadResult.PAUSED);
    (await lessonDownloads()).handleNowPause(id);
  }

  /** Ends the reports to a page that is gone. Its lessons go on. */
  close(): void {
    this.unsubscribe();
  }

  private hear({ id, event, eventData, origin }: JobResponse): void {
    const run = this.runs.get(id);
    if (!run || String(origin.extInfo?.uid) !== String(run.start.uid)) return;
    const [name, data] = [event, eventData] as JobEvent;
    // An earlier run of the same lesson may still be ending.
    const isOwn = origin === run.request;
    if (name === 'progress') {
      const { current, total, speed } = data;
      this.answer(run.start.onProgressCallback, { id: run.start.id, current, total, speed });
    } else if (name === 'end') this.finish(run, DownloadResult.DONE, data.path);
    else if (name === 'error' && isOwn) this.finish(run, resultOf(data.code));
    else if (name === 'stop' && isOwn) this.finish(run, DownloadResult.PAUSED);
  }

  private finish({ start, request }: Run, result: number, path = ''): void {
    this.runs.delete(request.id);
    this.answer(start.onFinishedCallback, { id: start.id, result, path });
  }
}
