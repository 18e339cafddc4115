import { ref } from 'vue';
import { type RouteLocationRaw, type Router, START_LOCATION } from 'vue-router';
import { $toast } from '../widgets/toast';

/** A browser does not ask for a module a second time, and the school may have a new version: only a new load helps. */
export const hasLostPage = ref(false);

export type HomeRouter = Router & {
  /** The locations as the pages gave them. */
  readonly routeHistory: readonly RouteLocationRaw[];
  reopenTopRoute(): Promise<unknown>;
};

/**
 * Gives the router a back stack of its own. The browser's history is never used: frames write to it as well, and a step
 * back would be theirs.
 */
export function withBackStack(router: Router): HomeRouter {
  const routeHistory: RouteLocationRaw[] = ['/'];
  const inPlace = router.replace.bind(router);
  const reopenTopRoute = () => inPlace(routeHistory.at(-1) ?? '/').catch((failure: unknown) => failure);

  /** The page that is being fetched: the second click of a double click must not make it two steps back. */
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

  // A page that was loaded anew in the middle of the application must come back to where it is, not to the start.
  router.afterEach((to, from) => {
    if (from === START_LOCATION && !to.redirectedFrom && routeHistory.at(-1) === '/') routeHistory.push(to.fullPath);
  });

  // A page that cannot be fetched does not come to end the wait for it.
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
