import { ref } from 'vue';
import {
  isNavigationFailure,
  NavigationFailureType,
  type RouteLocationRaw,
  type Router,
  START_LOCATION,
} from 'vue-router';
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

export type HomeRouter = Router & {
  /** The locations, in the form in which pages have passed them. */
  readonly routeHistory: readonly RouteLocationRaw[];
  reopenTopRoute(): Promise<unknown>;
};

/**
 * Gives the router a back stack of its own. The browser's history is never used: frames add entries to it as well, and
 * a step back could change a frame instead of the page.
 */
export function withBackStack(router: Router): HomeRouter {
  const routeHistory: RouteLocationRaw[] = ['/'];
  const inPlace = router.replace.bind(router);
  const reopenTopRoute = () => inPlace(routeHistory.at(-1) ?? '/').catch((failure: unknown) => failure);

  /** The address of the page that is being loaded. A double click must not put it on the stack twice. */
  let underWay = '';
  let arrival: Promise<unknown> | undefined;

  let timers: ReturnType<typeof setTimeout>[] = [];
  const stopTimers = (): void => timers.splice(0).forEach(clearTimeout);
  /** The mask shows because of the router, not of a page. */
  let isMasked = false;

  function tellLoss(): void {
    isMasked = window._loading = false;
    hasLostPage.value = true;
    $toast({ msg: '哎呀，加载失败了，刷新试一下吧～' });
  }

  /** On a slow line, the scripts of a page that is visited for the first time take long. */
  function waitForPage(): void {
    stopTimers();
    const mask = (): void => {
      if (!window._loading) isMasked = window._loading = true;
    };
    timers = [setTimeout(mask, MASK_AFTER_MS), setTimeout(tellLoss, LONGEST_LOAD_MS)];
  }

  const visit = (dropped: number) => async (location: RouteLocationRaw) => {
    const { fullPath } = router.resolve(location);
    if (fullPath === underWay) {
      waitForPage();
      return arrival;
    }
    routeHistory.splice(routeHistory.length - dropped, dropped, location);
    underWay = fullPath;
    arrival = reopenTopRoute().finally(() => underWay === fullPath && (underWay = ''));
    return arrival;
  };

  function go(steps: number): void {
    underWay = '';
    if (steps < 0) routeHistory.splice(steps);
    void reopenTopRoute();
  }

  // Puts the first page after a reload on the stack. Otherwise reopening the top route would lead to the start page.
  router.afterEach((to, from) => {
    if (from === START_LOCATION && !to.redirectedFrom && routeHistory.at(-1) === '/') routeHistory.push(to.fullPath);
  });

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

  return Object.assign(router, {
    routeHistory,
    push: visit(0),
    replace: visit(1),
    go,
    back: () => go(-1),
    reopenTopRoute,
  });
}
