// Usage statistics: sets the tracking SDK up and reports the pages that the pupil visits.
import type { RouteLocationNormalized, Router } from 'vue-router';
import { tracking, type TrackingSdk } from '../../sdk/tracking';
import { settings } from '../settings';

export const $vd = tracking;

export interface TrackingOptions {
  plat?: string;
  zpID?: string;
  beforeInit?: (sdk: TrackingSdk) => void;
  afterInit?: (sdk: TrackingSdk) => void;
  initStop?: boolean;
  useRouterPlugin?: boolean;
}

function reportPages(router: Router): void {
  const pathOf = ({ matched }: RouteLocationNormalized): string => matched.at(-1)?.path ?? '/';
  router.afterEach((to, from, failure) => {
    if (failure) return;
    // Reports once for each component that is entered: the statistics count a wrapper and its page separately.
    for (const record of to.matched) {
      if (!record.components || from.matched.includes(record)) continue;
      $vd.pageHide(pathOf(from));
      $vd.pageShow(pathOf(to));
    }
  });
}

export function trackingPlugin(router: Router, options: TrackingOptions = {}): void {
  const { plat = 'vkraAPP', zpID = 'VKRAK-VKRA-C' } = options;
  const logUrl = `${settings.statisticsOrigin}/statlogtj/vkra_h5`;
  const { allowTestByAddress } = settings;
  $vd.config({ plat, zpID, debug: false, env: 'production', logH5Flag: true, logUrl, allowTestByAddress });
  options.beforeInit?.($vd);
  $vd.init();
  options.afterInit?.($vd);
  if (options.initStop) $vd.stop();
  if (options.useRouterPlugin) reportPages(router);
}

const globalParams = {};

/** Sets fields for every record from now on. */
export function setTrackingGlobal(params: Record<string, unknown>): void {
  void $vd.global({ ...Object.assign(globalParams, params) });
}

export function setTrackingLogin(uid?: string | number): void {
  if (uid) $vd.login(uid);
}
