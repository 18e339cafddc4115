import { ref, shallowRef, watch } from 'vue';
import { useRouter } from 'vue-router';
import { listOf } from '@/enum/answers';
import type { FirstList } from '@kit/playback/cachePage/lessonCache';
import { type CachedLesson, CacheStatus } from '@kit/playback/lessons';
import { isSameLesson, lessonsOf } from '../../cache/CacheLists';
import { lessonDownloadManager as manager } from '../../cache/downloadManager';
import { $api } from '../../shell/api';
import { $toast } from '../../shell/widgets/toast';
import { answerOf } from '../answers';
import { useCourseDetailData } from '../detail/useCourseDetail';
import { type CourseFields, gatherLesson } from './gatherLesson';
import { isLesson, type LessonVideoRow, NOT_LOADED, type Row, rowOf } from './rows';

const canStart: readonly number[] = [NOT_LOADED, CacheStatus.failed, CacheStatus.diskFull];

const known = (): CachedLesson[] => [...lessonsOf(manager.endedFiles), ...manager.unEndFiles];

function courseOf(courseId: string): CourseFields {
  const { courseInfo, sectionList } = useCourseDetailData();
  const { courseName, startTime, stopTime } = courseInfo;
  return {
    ...{ courseId, courseName, expireTime: stopTime, courseStartTime: startTime, courseStopTime: stopTime },
    courseSize: sectionList.flatMap(({ lmCardList }) => lmCardList).filter(({ lessonId }) => lessonId).length,
  };
}

export function useDownloadCourse() {
  const course = courseOf(String(useRouter().currentRoute.value.query.courseId ?? ''));
  const videolist = shallowRef<Row[]>([]);
  const loading = ref(true);
  /** Resolves when the lesson that was requested last has joined the list of downloads, or has failed. */
  let joined = Promise.resolve();

  /** A lesson that has left the list of downloads keeps its last state. */
  function merge(records: CachedLesson[]): void {
    videolist.value = videolist.value.map((row) => {
      const { cacheStatus } = records.findLast((record) => isSameLesson(row.lessonInfo, record)) ?? {};
      return cacheStatus === undefined ? row : { ...row, cacheStatus };
    });
  }

  function setStatus({ lessonInfo }: Row, cacheStatus: number): void {
    videolist.value = videolist.value.map((row) =>
      isSameLesson(row.lessonInfo, lessonInfo) ? { ...row, cacheStatus } : row,
    );
  }

  async function load(): Promise<void> {
    const answer = await answerOf(
      $api.videolist<{ lessonVideoList?: Partial<LessonVideoRow>[] }>({ courseId: course.courseId }),
    );
    videolist.value = listOf(answer?.lessonVideoList).filter(isLesson).map(rowOf);
    merge(known());
    loading.value = false;
  }

  async function download(row: Row): Promise<void> {
    if (!row.lessonInfo.isRhLesson) return void $toast({ msg: '不支持此类直播间，请联系辅导老师吧～' });
    if (row.isExpire || !canStart.includes(row.cacheStatus)) return;
    setStatus(row, CacheStatus.waiting);
    const listed = manager.unEndFiles.find((lesson) => isSameLesson(row.lessonInfo, lesson));
    // The data of a lesson in the list has already been gathered.
    if (listed) return manager.startDownload(listed, 'course');
    if (lessonsOf(manager.endedFiles).some((lesson) => isSameLesson(row.lessonInfo, lesson))) return;
    joined = join(row, joined);
    return joined;
  }

  /** Adds lessons in the order of the clicks, whichever data arrives first. */
  async function join(row: Row, before: Promise<void>): Promise<void> {
    const gathered = gatherLesson(course, row);
    await Promise.allSettled([gathered, before]);
    try {
      manager.startDownload(await gathered, 'course');
    } catch (error) {
      console.warn('download-course', error);
      setStatus(row, CacheStatus.failed);
      $toast({ msg: '下载失败' });
    }
  }

  /** Tells which list of downloads has lessons of this course. Those that are still to come matter more. */
  function listWithLessons(): FirstList | undefined {
    const states = videolist.value.map(({ cacheStatus }) => cacheStatus);
    if (states.some((state) => state !== NOT_LOADED && state !== CacheStatus.finished)) return 'unfinished';
    return states.includes(CacheStatus.finished) ? 'finished' : undefined;
  }

  watch(
    () => [manager.unEndFiles, manager.endedFiles],
    () => merge(known()),
  );
  // The client answers before the service does, so that a lesson on disk is not offered as a download first.
  void manager.getCacheFiles();
  void load();

  return { videolist, loading, download, listWithLessons };
}
