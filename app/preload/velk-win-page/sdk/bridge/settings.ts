// What differs from one deployment to the next.
import { hosts, testHosts } from '../settings';

export const settings = {
  webOrigin: `https://${hosts.main}`,
  routeOrigin: `https://${hosts.static}`,
  dockerRouteOrigin: `https://${testHosts.routes}`,
  /** Names this product's route table. */
  routerPlatform: 'korvani',
};

/** The school's mobile apps: their mark in the user agent, and the web-view classes of their windows. */
export const mobileApps = [
  {
    marker: 'korvani_app',
    plat: 'korvaniAPP',
    openWindow: { ios: 'WebViewController', android: 'WebActivity' },
    openUrl: { ios: 'RouteViewController', android: 'RouteActivity' },
  },
];

/** The `classType` of a page's call is an index into these lists. */
export const webViewClasses = {
  ios: ['', 'WebViewController', 'RouteViewController'],
  android: ['', 'WebActivity', 'RouteActivity'],
};
