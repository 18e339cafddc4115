// What differs from one deployment to the next.
import { hosts } from '../../preload/velk-win-page/sdk/settings';
import { settings as shared } from '../settings';

export const settings = {
  ...shared,
  /** The host that collects what pupils do on a page. */
  logHost: hosts.statistics,
  staticHost: hosts.static,
  /** Tells the update service that a page of this client asks: two letters, then 32 letters and digits. */
  updateToken: 'kv7d1c0a94e2b85f36d0917ce4ab38f25c',
};
