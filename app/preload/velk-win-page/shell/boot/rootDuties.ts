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
/** The time that the first page has for itself. */
const LIST_AFTER_MS = 2000;

/** Asks the client for its configuration. If the answer takes too long, the default id is used until it comes. */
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

/**
 * Shows a mask from the click on a lesson until its room opens. The only sign of that is that the client hides this
 * window.
 */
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
    // Entering a class can take long, so the window's buttons stay usable.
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

/** Tells the store, and components that ask, which lessons are on disk. */
export function useCacheList(): void {
  watch(
    () => lessonDownloadManager.endedFiles,
    (files) => homeAppStore.dispatch('setCacheList', files),
  );
  onBus('getCacheList', (callback) => lessonDownloadManager.getCacheFiles().then(callback));
  // Some pupils keep hundreds of lessons, which take a moment to read. Reading them early lets their page open at once,
  // and the downloads that wait go on. But the first page comes first.
  const readAhead = (): void => void lessonDownloadManager.getCacheFiles(false);
  let timer: number | undefined;
  const begin = (pupil: string): void => {
    lessonDownloadManager.pupilHasChanged();
    clearTimeout(timer);
    if (pupil) timer = window.setTimeout(() => requestIdleCallback(readAhead), LIST_AFTER_MS);
  };
  watch(uid, begin, { immediate: true });
  onEvent(window, 'online', () => lessonDownloadManager.schoolMayAnswer());
  pauseForClasses();
}

/** During a live class, the downloads that wait leave the line to it. */
function pauseForClasses(): void {
  let isLive = false;
  onBus('showLivingLoading', (isShown) => {
    if (isShown) isLive = false;
  });
  onBus('enterLiveClass', () => {
    isLive = true;
    lessonDownloadManager.classHasBegun();
  });
  // The client shows this window again when the room has closed, or has not opened for a while. In the second case it
  // hides this window again when the room opens after all.
  const { currentWindow } = conf.KCefClient;
  const classIsOver = (): void => lessonDownloadManager.classIsOver();
  const classGoesOn = (): void => void (isLive && lessonDownloadManager.classHasBegun());
  currentWindow.on('show', classIsOver).on('hide', classGoesOn);
  onScopeDispose(() => currentWindow.removeListener('show', classIsOver).removeListener('hide', classGoesOn));
}

/** Returns a style that keeps the element's size while the client maximises or restores the window in several steps. */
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
