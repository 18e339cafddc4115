// The logic of both materials pages. They load a list, and open or download its rows.
import { once } from 'lodash-es';
import { computed, onDeactivated, reactive, ref, shallowRef, watch } from 'vue';
import { type RouteLocationNormalizedLoaded as Route, useRouter } from 'vue-router';
import { conf } from '../../shell/conf';
import { $vd } from '../../shell/monitoring/tracking';
import { onPageActive, onPageOffline } from '../../shell/pageHooks';
import { $imgPreview } from '../../shell/widgets/imgPreview';
import { $toast } from '../../shell/widgets/toast';
import { answerOf, type LoadStatus } from '../answers';
import { usePageMask } from '../pageMask';
import { hasPreview, type OpenPreview } from './previews/kinds';
import { fileNameOf, FileType, type MaterialsAnswer, type Row } from './records';

/** There is only one, since each instance listens to the client until the page ends. */
const downloader = once(() => new conf.KCefClient.LectureDownloadManager());

/** Long enough to read a path. */
const TOLD_MS = 6000;

/**
 * The client asks the pupil where to save the file, and shows failures itself. The saved file may have another name.
 */
function download({ item }: Row): void {
  const request = { url: item.fileUrl, name: fileNameOf(item) };
  void downloader().downloadNotes(request, ({ type, filePath }) => {
    if (type === 'done') $toast({ msg: `已保存到 ${String(filePath)}`, duration: TOLD_MS });
  });
}

export function MaterialsBase(routeName: string, request: (route: Route) => Promise<MaterialsAnswer>) {
  const router = useRouter();
  /** This page's route. While this page is hidden, the current route belongs to another page. */
  const route = computed((last?: Route) =>
    last && router.currentRoute.value.name !== routeName ? last : router.currentRoute.value,
  );
  const answer = shallowRef<MaterialsAnswer>({});
  const pageLoadStatus = ref<LoadStatus>('loading');
  const isOnline = ref(navigator.onLine);
  const preview = shallowRef<OpenPreview>();
  const setLoading = usePageMask();
  let loads = 0;

  async function load(): Promise<void> {
    const turn = ++loads;
    pageLoadStatus.value = 'loading';
    setLoading(true);
    const given = await answerOf(request(route.value));
    if (turn !== loads) return;
    if (given) answer.value = given;
    pageLoadStatus.value = given ? 'success' : 'fail';
    setLoading(false);
  }

  function openFolder({ item, name, isLesson }: Row): void {
    const { courseId, subjectId, courseStatus } = route.value.query;
    void router.push({
      name: 'SubFolder',
      params: {
        // Parameters in a path cannot be empty.
        id: String((isLesson ? item.lessonId : item.pid) || 0),
        courseType: isLesson ? 'lesson' : 'other',
        title: name || '课程资料',
      },
      query: { courseId, courseStatus: String(answer.value.courseStatus ?? courseStatus ?? 0), subjectId },
    });
  }

  function open(row: Row): void {
    const { fileType = 0, fileUrl, title } = row.item;
    const url = fileUrl ?? '';
    if (row.isFolder) openFolder(row);
    else if (fileType === FileType.PICTURE) $imgPreview({ imgList: [url] });
    else if (hasPreview(fileType)) preview.value = { fileType, previewData: { url, name: title ?? '' } };
  }

  function toCache(): void {
    void router.push('/cache');
    $vd.track('GTV_007');
  }

  const closePreview = (): void => (preview.value = undefined);

  watch(
    () => route.value.fullPath,
    () => {
      // The previous folder's content must not appear under this folder's name.
      answer.value = {};
      closePreview();
      void load();
    },
    { immediate: true },
  );
  onPageActive(() => pageLoadStatus.value !== 'loading' && load());
  onPageOffline((isNowOnline) => {
    if (isNowOnline && !isOnline.value) void load();
    isOnline.value = isNowOnline;
  });
  onDeactivated(closePreview);

  return reactive({ route, answer, pageLoadStatus, isOnline, preview, load, open, download, toCache, closePreview });
}
