// What a pupil does in class, for the school's statistics and, as mark points, for the client.
import type { App } from 'vue';
import { tracking } from '../../preload/velk-win-page/sdk/tracking';
import { appInfoKernel } from './appInfo';
import { write, writeError } from './log';
import { pageApi } from './pageApi';
import { settings } from './settings';

type Fields = Record<string, unknown>;

export interface TrackerOptions {
  /** `paid` is the user's id; the other fields go with every event. */
  commonData?: Fields & { paid?: string | number | null };
}

/** Only `name` and `params` are sent. */
export interface TrackedEvent {
  name: string;
  params?: Fields;
  hitType?: string;
  action?: string;
  actions?: string;
}

const failed = (error: unknown): void => writeError('[track] has error', error);

export class PageTracker {
  /** Events that are sent before this is done wait in the SDK. */
  async setupVdTrack({ commonData = {} }: TrackerOptions): Promise<void> {
    const { uid, os, appName, version = '', versionCode = '' } = await appInfoKernel.getAppInfo();
    const { paid, ...more } = commonData;
    tracking.login(paid || uid);
    tracking.config({
      zpID: 'DAV-IVOR-OZA',
      plat: 'orvoEXE',
      logUrl: `${settings.statisticsOrigin}/statlogtj/krv/h5_autotrack_zhibo`,
      debug: false,
      env: 'production',
      allowTestByAddress: settings.allowTestByAddress,
    });
    tracking.init();
    await tracking.global({ uid, os, appName, version, versionCode, pageType: 'mix-room-live', ...more });
  }

  send(event: TrackedEvent): void {
    try {
      const { name } = event;
      const params = event.params ?? {};
      write('[track] 埋点 name', name);
      tracking.track(name, params);
      this.markPoint(name, params).catch(failed);
    } catch (error) {
      failed(error);
    }
  }

  /** @offered */
  trackAppView = (action: string, event: TrackedEvent): void =>
    this.send(Object.assign(event, { hitType: 'AppView', action }));

  /** @offered */
  trackEvent = (action: string, event: TrackedEvent): void =>
    this.send(Object.assign(event, { hitType: 'Event', actions: action }));

  async markPoint(point: string, data: Fields): Promise<void> {
    await pageApi.invokeMethod.markPoint('electronAPM', { point, data });
  }
}

export const pageTracker = new PageTracker();

export const trackerPlugin = {
  install(app: App, options: TrackerOptions = {}): void {
    app.config.globalProperties.$vueDataAnalyst = pageTracker;
    pageTracker.setupVdTrack(options).catch(failed);
  },
};
