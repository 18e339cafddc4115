import { reactive } from 'vue';
import { withoutLessons } from '@kit/playback/changes';
import {
  byCourse,
  type CachedLesson,
  CacheStatus,
  type Courses,
  pendingItem,
  type RequestedLesson,
  split,
} from '@kit/playback/lessons';
import { dropPending, pendingOf, savePending } from '@kit/playback/pending';
import { StorageKey, storedRecord } from '@kit/playback/storage';
import { store } from '../store';

type Client = NonNullable<Window['KCefClient']>;

interface Answer<Data> {
  code?: number;
  data?: Data;
}

interface Lists {
  unEndFiles: CachedLesson[];
  endedFiles: Courses;
  /** True once the client has answered. Until then, an empty list does not mean that there are no lessons. */
  isRead: boolean;
}

/** The lessons on this machine: lists and deletes them. It never downloads, since there is no network. */
export class CacheManager {
  readonly lists = reactive<Lists>({ unEndFiles: [], endedFiles: {}, isRead: false });
  private files?: InstanceType<Client['FileManager']>;
  private downloads?: InstanceType<Client['LectureDownloadManager']>;

  constructor(
    private readonly client: Pick<Client, 'FileManager' | 'LectureDownloadManager'> | undefined = window.KCefClient,
    private readonly uid = (): string => String(store.uid),
  ) {}

  /** Settles when the client has answered. */
  getCacheFiles(): Promise<void> {
    return new Promise((done) => {
      this.fileManager()?.getLectureTotalCache({ uid: this.uid() }, (answer) => {
        const { code, data = {} } = answer as Answer<{ fileList?: CachedLesson[]; courseList?: Courses }>;
        this.lists.isRead = true;
        done();
        if (code !== 200) return;
        const courses = data.courseList ?? byCourse(data.fileList ?? []);
        Object.assign(this.lists, split(courses, pendingOf(this.uid()), storedRecord(StorageKey.watched)));
      });
    });
  }

  /** Adds the lesson to the list as waiting, if it is not there yet. */
  startDownload(lesson: RequestedLesson): void {
    const id = lesson.id ?? String(Date.now());
    if (this.lists.unEndFiles.some((one) => one.id === id)) return;
    const item = pendingItem({ ...lesson, id });
    this.lists.unEndFiles.push(item);
    void savePending(this.uid(), item);
  }

  /** The client answers only if it is downloading this lesson. */
  stopDownload(id: string): void {
    if (this.client) this.downloads ??= new this.client.LectureDownloadManager();
    void this.downloads?.stopDownload(String(id), () => {
      const item = this.lists.unEndFiles.find((one) => one.id === id);
      if (item) item.cacheStatus = CacheStatus.paused;
    });
  }

  deleteFiles(ids: readonly string[], kind: 'unend' | 'end', callback?: () => void): void {
    if (kind === 'unend') this.dropUnfinished(ids);
    else this.lists.endedFiles = withoutLessons(this.lists.endedFiles, ids);
    dropPending(this.uid(), ids);
    this.fileManager()?.removeLecture({ fileList: [...ids], uid: this.uid() }, (answer) => {
      const { code, data = [] } = answer as Answer<unknown[]>;
      // Lessons that could not be deleted are listed again.
      if (data.length !== ids.length) void this.getCacheFiles();
      if (code === 200) callback?.();
    });
  }

  private dropUnfinished(ids: readonly string[]): void {
    // A running download would bring the lesson back.
    for (const id of ids) this.stopDownload(id);
    this.lists.unEndFiles = this.lists.unEndFiles.filter(({ id }) => !ids.includes(id));
  }

  private fileManager() {
    if (this.client) this.files ??= new this.client.FileManager();
    return this.files;
  }
}

export const cacheManager = new CacheManager();
