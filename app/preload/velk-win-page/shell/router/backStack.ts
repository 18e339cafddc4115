import { type RouteLocationRaw, type Router, START_LOCATION } from 'vue-router';
import { showLoads } from './pageLoads';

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

  const waitForPage = showLoads(router);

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

  return Object.assign(router, {
    routeHistory,
    push: visit(0),
    replace: visit(1),
    go,
    back: () => go(-1),
    reopenTopRoute,
  });
}
