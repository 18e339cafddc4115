// The client's side of the kept lessons: its list of them, its transfers, and the removal.
import { once } from 'lodash-es';
import { byCourse, type CachedLesson, type Courses } from '@kit/playback/lessons';
import { conf } from '../shell/conf';

/** Of a transfer. */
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
}

export const HostCode = { done: 200, pausedWhileWaiting: 201, diskFull: 204 } as const;

interface Answer<Data> {
  code?: number;
  data?: Data;
}

const files = once(() => new conf.KCefClient.FileManager());
/** One for the life of the page: reports go to the object that has asked. */
const transfers = once(() => new conf.KCefClient.LectureDownloadManager());

export const hostCache = {
  /** Nothing when the client cannot read its list. */
  list: (uid: string): Promise<Courses | undefined> =>
    new Promise((done) => {
      files().getLectureTotalCache({ uid }, (answer) => {
        const { code, data } = answer as Answer<{ fileList?: CachedLesson[]; courseList?: Courses }>;
        done(code === HostCode.done ? (data?.courseList ?? byCourse(data?.fileList ?? [])) : undefined);
      });
    }),

  /** True once all that was there is gone. */
  remove: (uid: string, fileList: readonly string[]): Promise<boolean> =>
    new Promise((done) => {
      files().removeLecture({ fileList: [...fileList], uid }, (answer) =>
        done((answer as Answer<unknown>).code === HostCode.done),
      );
    }),

  start: (task: { id: string }, hear: (report: HostReport) => void): Promise<void> =>
    transfers().startDownload(task, (report) => hear(report as unknown as HostReport)),

  /** The client answers only for the lesson that it is loading. */
  stop: (id: string, stopped: () => void): Promise<void> => transfers().stopDownload(id, stopped),
};
