import { ref } from 'vue';
import { isNavigationFailure, NavigationFailureType, type Router, START_LOCATION } from 'vue-router';
import { $toast } from '../widgets/toast';

/**
 * Whether the scripts of a page could not be loaded. Only a reload helps then: a browser does not request a module a
 * second time, and the school may have a new version.
 */
export const hasLostPage = ref(false);

/** If a page takes longer to open, the mask shows that it is on its way. */
const MASK_AFTER_MS = 300;
/** After this time, the pupil is told that the page does not come. It still opens if its scripts arrive later. */
const LONGEST_LOAD_MS = 20_000;

/**
 * On a slow line, the scripts of a page that is visited for the first time take long. Shows the pupil that they are on
 * their way, or do not come. Returns a function that begins to wait afresh, for a second click on the same page.
 */
export function showLoads(router: Router): () => void {
  let timers: ReturnType<typeof setTimeout>[] = [];
  const stopTimers = (): void => timers.splice(0).forEach(clearTimeout);
  /** The mask shows because of the router, not of a page. */
  let isMasked = false;

  function tellLoss(): void {
    isMasked = window._loading = false;
    hasLostPage.value = true;
    $toast({ msg: '哎呀，加载失败了，刷新试一下吧～' });
  }

  function waitForPage(): void {
    stopTimers();
    const mask = (): void => {
      if (!window._loading) isMasked = window._loading = true;
    };
    timers = [setTimeout(mask, MASK_AFTER_MS), setTimeout(tellLoss, LONGEST_LOAD_MS)];
  }

  router.beforeEach((_to, from) => {
    if (from !== START_LOCATION) waitForPage();
  });
  router.afterEach((_to, _from, failure) => {
    // The next page is already on its way.
    if (isNavigationFailure(failure, NavigationFailureType.cancelled)) return;
    stopTimers();
    // The new page does not exist yet. If it loads data, it shows the mask again.
    if (isMasked) isMasked = window._loading = false;
  });

  // A page that cannot be loaded does not hide the loading mask itself.
  router.onError((error, _to, from) => {
    stopTimers();
    if (from === START_LOCATION) hasLostPage.value = true;
    else tellLoss();
    console.error('navigation failed', error);
  });

  return waitForPage;
}
