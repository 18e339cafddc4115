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
  /** Whether the client has answered once: until then an empty list says nothing. */
  isRead: boolean;
}

/** The lessons on this machine: lists and deletes them. Without a network nothing is ever loaded. */
export class CacheManager {
  readonly lists = reactive<Lists>({ unEndFiles: [], endedFiles: {}, isRead: false });
  private files?: InstanceType<Client['FileManager']>;
  private downloads?: InstanceType<Client['LectureDownloadManager']>;

  constructor(
    private readonly client: Pick<Client, 'FileManager' | 'LectureDownloadManager'> | undefined = window.KCefClient,
    private readonly uid = (): string => String(store.uid),
  ) {}

  /** Settled once the client has answered. */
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

  /** A lesson that is not listed yet waits from now on. */
  startDownload(lesson: RequestedLesson): void {
    const id = lesson.id ?? String(Date.now());
    if (this.lists.unEndFiles.some((one) => one.id === id)) return;
    const item = pendingItem({ ...lesson, id });
    this.lists.unEndFiles.push(item);
    savePending(this.uid(), item);
  }

  /** The client answers only for a lesson that it is loading. */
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
      // What could not be deleted is still there, and shows again.
      if (data.length !== ids.length) void this.getCacheFiles();
      if (code === 200) callback?.();
    });
  }

  private dropUnfinished(ids: readonly string[]): void {
    // A transfer that went on would bring the lesson back.
    for (const id of ids) this.stopDownload(id);
    this.lists.unEndFiles = this.lists.unEndFiles.filter(({ id }) => !ids.includes(id));
  }

  private fileManager() {
    if (this.client) this.files ??= new this.client.FileManager();
    return this.files;
  }
}

export const cacheManager = new CacheManager();
