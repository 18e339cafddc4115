import { isEmpty, mapValues } from 'lodash-es';
import { shallowReactive } from 'vue';
import { listOf } from '@/enum/answers';
import { withSeen } from '@kit/playback/changes';
import { type CachedLesson, CacheStatus, type Courses, split } from '@kit/playback/lessons';
import { dropPending, pausedOf, pendingOf, savePending, setPaused } from '@kit/playback/pending';
import { StorageKey, storedRecord } from '@kit/playback/storage';
import { answerOf } from '../course/answers';
import { $api } from '../shell/api';
import { homeAppStore } from '../shell/store';
import { hostCache } from './hostCache';

export interface CacheFiles {
  /** Unfinished, in the order in which they wait. */
  unEndFiles: CachedLesson[];
  /** Finished, by the id of their course. */
  endedFiles: Courses;
}

/** The pupil's id. Before the school has sent it, the id of the last visit is used. */
export const uid = (): string =>
  String(homeAppStore.getters.uid || (storedRecord('win_student_userInfo') as { uid?: number }).uid || '');

/** Compares the ids as text, since some sources give numbers and others strings. */
export const isSameLesson = (a: Partial<CachedLesson>, b: Partial<CachedLesson>): boolean =>
  String(a.lessonId) === String(b.lessonId);

export const lessonsOf = (courses: Courses): CachedLesson[] => Object.values(courses).flatMap(({ lessons }) => lessons);

/** The pupil's lessons. Neither lists nor items are changed in place, so a plain `watch` sees each change. */
export class CacheLists {
  readonly state = shallowReactive<CacheFiles & { isRead: boolean }>({
    unEndFiles: [],
    endedFiles: {},
    isRead: false,
  });

  /** For each course, whether it has expired according to the school. The client's records lack this. */
  private readonly expireFlags = new Map<string, unknown>();
  /** Lessons that could not be stored. They are listed as failed until the page ends. */
  private unkept: { user: string; lesson: CachedLesson }[] = [];

  find = (id: string): CachedLesson | undefined => this.state.unEndFiles.find((one) => one.id === id);

  add(lesson: CachedLesson): void {
    this.state.unEndFiles = [...this.state.unEndFiles, lesson];
  }

  /** Stores a waiting lesson until the client knows of it. Returns false if there is no room for it. */
  async keep(lesson: CachedLesson): Promise<boolean> {
    const user = uid();
    const isKept = await savePending(user, lesson);
    this.unkept = this.unkept.filter((one) => one.lesson.id !== lesson.id);
    if (!isKept) this.unkept.push({ user, lesson });
    return isKept;
  }

  /** Whether the lesson could not be stored. */
  isUnkept = (id: string): boolean => this.unkept.some(({ lesson }) => lesson.id === id);

  change(id: string, fields: Partial<CachedLesson>): void {
    this.state.unEndFiles = this.state.unEndFiles.map((one) => (one.id === id ? { ...one, ...fields } : one));
  }

  dropUnfinished(id: string): void {
    this.state.unEndFiles = this.state.unEndFiles.filter((one) => one.id !== id);
    this.unkept = this.unkept.filter(({ lesson }) => lesson.id !== id);
    dropPending(uid(), [id]);
    setPaused(uid(), id, false);
  }

  /** The state of a lesson that is not running: it waits for its turn, unless the pupil has paused it. */
  standing = (id: string, paused = pausedOf(uid())): number =>
    paused.includes(id) ? CacheStatus.paused : CacheStatus.waiting;

  /** Until the client has answered, another pupil must see neither these lessons nor that there are none. */
  startOver(): void {
    Object.assign(this.state, { unEndFiles: [], endedFiles: {}, isRead: false });
  }

  /** Returns false if the client could not read its list. */
  async read(): Promise<boolean> {
    const user = uid();
    const courses = await hostCache.list(user);
    if (user !== uid()) return false;
    this.state.isRead = true;
    if (!courses) return false;
    const known = lessonsOf(courses);
    // A lesson may have been requested before the list of lessons on disk arrived, and is then stored twice.
    const twice = pendingOf(user).filter((one) => known.some((lesson) => isSameLesson(lesson, one)));
    dropPending(
      user,
      twice.map(({ id }) => id),
    );
    const waiting = [...pendingOf(user), ...this.unkept.filter((one) => one.user === user).map(({ lesson }) => lesson)];
    const { unEndFiles, endedFiles } = split(courses, waiting, storedRecord(StorageKey.watched));
    const paused = pausedOf(user);
    const standing = unEndFiles.map((lesson) => ({ ...lesson, cacheStatus: this.standing(lesson.id, paused) }));
    this.state.unEndFiles = withSeen(standing, this.state.unEndFiles);
    this.state.endedFiles = this.marked(endedFiles);
    return true;
  }

  async markExpired(): Promise<void> {
    if (!homeAppStore.getters.isLogin || isEmpty(this.state.endedFiles)) return;
    const courseIds = Object.keys(this.state.endedFiles).join(',');
    const answer = await answerOf($api.vodValidExpire<{ list?: Partial<CachedLesson>[] }>({ courseIds }));
    for (const { courseId, expireFlag } of listOf(answer?.list)) this.expireFlags.set(String(courseId), expireFlag);
    this.state.endedFiles = this.marked(this.state.endedFiles);
  }

  private marked(courses: Courses): Courses {
    return mapValues(courses, (course, id) => {
      if (!this.expireFlags.has(id)) return course;
      const expireFlag = this.expireFlags.get(id);
      return { ...course, expireFlag, lessons: course.lessons.map((lesson) => ({ ...lesson, expireFlag })) };
    });
  }
}
