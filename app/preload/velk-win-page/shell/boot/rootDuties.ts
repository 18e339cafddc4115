// What the root component does for the whole window.
import { isEmpty } from 'lodash-es';
import { type CSSProperties, onScopeDispose, type Ref, ref, watch } from 'vue';
import { uid } from '../../cache/CacheLists';
import { lessonDownloadManager } from '../../cache/downloadManager';
import { conf, onHost } from '../conf';
import { onBus } from '../eventBus';
import { onEvent } from '../pageHooks';
import { DEFAULT_APP_ID, homeAppStore } from '../store';
import { debounce } from '../utils';
import { $loading, type Mask } from '../widgets/loading';
import { $toast } from '../widgets/toast';

const APP_INFO_WAIT_MS = 1000;
const LONGEST_ENTRY_MS = 30_000;

/** The client's answer counts whenever it comes; until then, after a while, the default. */
export function useAppInfo(): void {
  const take = (info?: object): void => {
    clearTimeout(timer);
    homeAppStore.dispatch('setAppInfo', info && !isEmpty(info) ? info : { appId: DEFAULT_APP_ID });
  };
  const timer = setTimeout(() => take(), APP_INFO_WAIT_MS);
  onScopeDispose(() => clearTimeout(timer));
  onHost('RetGetAppInfo', take);
  conf.KCefClient.invokeMethod('GetAppInfo');
}

/** The mask from the click on a lesson to its room. The client says nothing but hides this window when the room opens. */
export function useEntryMask(): void {
  let livingLoading: Mask | undefined;
  let timer: number | undefined;

  function close(): void {
    clearTimeout(timer);
    livingLoading?.close();
    livingLoading = undefined;
  }

  onBus('showLivingLoading', (isShown) => {
    if (!isShown) return close();
    if (livingLoading) return;
    // A class can take long to come: the window's buttons stay in reach.
    livingLoading = $loading({ lock: true, text: '正在加载中...', customClass: 'below-header' });
    timer = window.setTimeout(() => {
      close();
      $toast({ msg: '直播间异常，退出重试一下吧～' });
    }, LONGEST_ENTRY_MS);
  });

  const { currentWindow } = conf.KCefClient;
  for (const event of ['hide', 'show'] as const) {
    currentWindow.on(event, close);
    onScopeDispose(() => currentWindow.removeListener(event, close));
  }
  onScopeDispose(close);
}

/** Tells the store and whoever asks which lessons are on disk. */
export function useCacheList(): void {
  watch(
    () => lessonDownloadManager.endedFiles,
    (files) => homeAppStore.dispatch('setCacheList', files),
  );
  onBus('getCacheList', (callback) => lessonDownloadManager.getCacheFiles().then(callback));
  // Some pupils keep hundreds of lessons, which take a moment to read: their page is to have them at once.
  const readAhead = (): void => void lessonDownloadManager.getCacheFiles(false);
  watch(uid, (pupil) => pupil && requestIdleCallback(readAhead), { immediate: true });
}

/** A style that holds the element at its size while the client maximises or restores the window in several steps. */
export function useFrozenSize(element: Readonly<Ref<HTMLElement | null>>): Ref<CSSProperties | undefined> {
  const style = ref<CSSProperties>();
  const thaw = (): void => (style.value = undefined);
  const afterResize = debounce(thaw, 50);
  const atLatest = debounce(thaw, 400);
  onBus('changePageSize', () => {
    if (!element.value) return;
    style.value = { width: `${element.value.offsetWidth}px`, height: `${element.value.offsetHeight}px`, flexShrink: 0 };
    atLatest();
  });
  onEvent(window, 'resize', () => style.value && afterResize());
  onScopeDispose(() => [afterResize, atLatest].forEach((waiting) => waiting.cancel()));
  return style;
}
