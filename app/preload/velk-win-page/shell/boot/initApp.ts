/*
 * Hands the page's launch data to the store, the storage and the tracking, then lets the caller go
 * on. The login flag and the address parameters are in the store before the callback runs. The
 * client's version and MAC arrive only with its SystemInfo event, so the callback can't count on
 * them.
 */
import { getUrlParam } from '@kit/query';
import { conf, onHost } from '../conf';
import { eventBus } from '../eventBus';
import { setTrackingGlobal } from '../monitoring/tracking';
import { learnPupil, reloginForShortTime } from '../session';
import { pageStorage } from '../storage';
import { homeAppStore } from '../store';

/** Sets what the first component needs to know. The request layer has already fixed its common parameters. */
export function initApp(callback: () => void): void {
  const isLogin = pageStorage.get('is_login');
  homeAppStore.dispatch('setIsLogin', isLogin);

  const versionCode = getUrlParam('versionCode');
  setTrackingGlobal({ vc: versionCode ?? '' });
  homeAppStore.commit('setVersionCode', versionCode);
  homeAppStore.commit('setOsType', getUrlParam('os') || 'stuwin');

  onHost('SystemInfo', (info) => {
    const { VersionName = '', MAC = '' } = info as Record<string, string | undefined>;
    pageStorage.set('versionName', VersionName);
    pageStorage.set('stuwin_cuid', MAC);
    pageStorage.set('vsCode', versionCode ?? '');
  });

  eventBus.$on('loginExpired', reloginForShortTime);
  conf.KCefClient.IdeBvSDK?.afterCurrentBVClose?.(() => eventBus.$emit('finishCloseBV'));

  // Not awaited, so the callback runs before the pupil's record is known.
  if (isLogin) void learnPupil();
  callback();
}
