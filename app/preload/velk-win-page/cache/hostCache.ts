// Asks the client to list, download and delete lessons.
import { once } from 'lodash-es';
import { byCourse, type CachedLesson, type Courses } from '@kit/playback/lessons';
import { conf } from '../shell/conf';

/** The client's report on a download. */
export interface HostReport {
  type?: string;
  id: string;
  code: number;
  /** Bytes. */
  current: number;
  total: number;
  /** Kilobytes per second. */
  speed?: number;
  /** The local playlist of a finished lesson. */
  path?: string;
  /** The rooms with their local playlists, if the client has loaded all of them. */
  extInfo?: Pick<CachedLesson, 'files'>;
}

export const HostCode = { done: 200, pausedWhileWaiting: 201, failed: 203, diskFull: 204 } as const;

interface Answer<Data> {
  code?: number;
  data?: Data;
}

const files = once(() => new conf.KCefClient.FileManager());
/** There is only one, since reports go to the object that has started the download. */
const transfers = once(() => new conf.KCefClient.LectureDownloadManager());

export const hostCache = {
  /** Returns undefined if the client cannot read its list. */
  list: (uid: string): Promise<Courses | undefined> =>
    new Promise((done) => {
      files().getLectureTotalCache({ uid }, (answer) => {
        const { code, data } = answer as Answer<{ fileList?: CachedLesson[]; courseList?: Courses }>;
        done(code === HostCode.done ? (data?.courseList ?? byCourse(data?.fileList ?? [])) : undefined);
      });
    }),

  /** Returns true if the client has tried to delete the lessons. Its list shows those that are left. */
  remove: (uid: string, fileList: readonly string[]): Promise<boolean> =>
    new Promise((done) => {
      files().removeLecture({ fileList: [...fileList], uid }, (answer) =>
        done((answer as Answer<unknown>).code === HostCode.done),
      );
    }),

  start: (task: { id: string }, hear: (report: HostReport) => void): Promise<void> =>
    transfers().startDownload(task, (report) => hear(report as unknown as HostReport)),

  /** `stopped` is only called for the lesson that the client is loading. */
  stop: (id: string, stopped: () => void): Promise<void> => transfers().stopDownload(id, stopped),
};
