import { ref } from 'vue';
import { type RouteLocationRaw, type Router, START_LOCATION } from 'vue-router';
import { $toast } from '../widgets/toast';

/**
 * Whether the scripts of a page could not be loaded. Only a reload helps then: a browser does not request a module a
 * second time, and the school may have a new version.
 */
export const hasLostPage = ref(false);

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

  const visit = (dropped: number) => async (location: RouteLocationRaw) => {
    const { fullPath } = router.resolve(location);
    if (fullPath === underWay) return;
    routeHistory.splice(routeHistory.length - dropped, dropped, location);
    underWay = fullPath;
    return reopenTopRoute().finally(() => underWay === fullPath && (underWay = ''));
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

  // A page that cannot be loaded does not hide the loading mask itself.
  router.onError((error, _to, from) => {
    window._loading = false;
    hasLostPage.value = true;
    if (from !== START_LOCATION) $toast({ msg: '哎呀，加载失败了，刷新试一下吧～' });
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
