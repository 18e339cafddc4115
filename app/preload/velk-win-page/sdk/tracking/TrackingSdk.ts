/*
 * Gives applications one object for configuring the SDK, starting it and recording events.
 * `config` fills the core's settings and global fields and then opens a gate for `track` calls
 * that came too early. `init` runs once and starts the core, the page tracker and the test tool in
 * that order. Most calls run inside a guard that keeps their errors from the application. If
 * `__bd_zpID` is set, plain `config` and `init` calls do nothing and `force` is needed.
 */
import { debugConsole } from './DebugConsole';
import { PageTracker } from './PageTracker';
import { ReadyGate } from './ReadyGate';
import { settings } from './settings';
import { TrackCore } from './TrackCore';
import { TrackTestTool } from './TrackTestTool';
import { type Fields, type SdkConfig, tracked } from './types';
import { WebPlatform } from './WebPlatform';

const SDK = { sdkType: 'h5', sdkVersion: '0.1.29' };
/**
 * Upper limit for `waitNativeCbkTimeout`: a setting of 3000 still waits only 1000 ms.
 */
const LONGEST_WAIT_FOR_APP_MS = 1000;

/** The SDK's own fields, which `global` does not accept. */
const RESERVED = 'i idfa imei oaid name t paid fr s sdkVersion ip pageUUID zpID act sdkType conVersion sz'.split(' ');

/** What an application calls. Nothing here throws. */
export class TrackingSdk {
  readonly sm = new TrackCore(new WebPlatform());
  readonly qa = new TrackTestTool(this.sm);
  readonly $page = new PageTracker(this.sm, this.qa);
  cfg: SdkConfig = {};
  private readonly configured = new ReadyGate();
  private isStarted = false;

  config(cfg: SdkConfig, force = false): void {
    if (tracked.__bd_zpID && !force) return;
    debugConsole.guarded('config error ', () => {
      const logUrl = cfg.logUrl || `${settings.logOrigin}/statlogtj/${cfg.env === 'development' ? 'h5_test' : 'h5'}`;
      if (cfg.debug) debugConsole.switch(true);
      if (cfg.waitNativeCbkTimeout) this.waitForApp(cfg.waitNativeCbkTimeout);
      // Settings add up over several calls, so a later call may give just the fields that change.
      // `logUrl` is worked out afresh each time.
      this.cfg = { ...this.cfg, ...cfg, logUrl, logH5Flag: Boolean(cfg.logH5Flag) };
      this.sm.$config.set({ ...cfg, logUrl });
      const { plat = '', zpID, ruleDomain = '' } = this.cfg;
      this.sm.$dm.setGlobal({ plat, zpID, ...SDK });
      // `WebPlatform` reads this value from storage when it looks up the encoding switch.
      this.sm.$platform.setStore('ruleDomain', ruleDomain);
      tracked.__vis__zpid = zpID;
      // Opened last, because waiting `track` calls run immediately and need the settings above.
      this.configured.open();
    });
  }

  configAuto(cfg: SdkConfig): void {
    if (tracked.__bd_zpID) this.config(cfg, true);
  }

  init(force = false): void {
    // A second start would report every click twice.
    if ((tracked.__bd_zpID && !force) || this.isStarted) return;
    this.isStarted = true;
    debugConsole.guarded('init error ', () => {
      // Comes before `sm.init`, which reads the stored id. Otherwise the code of a test left
      // behind could be taken for the device's id.
      this.qa.restoreDeviceId();
      this.sm.init();
      this.$page.init();
      const [cuid, uid] = [this.getCuid(), this.sm.$platform.getStore('uid')];
      this.qa.init().catch((error: unknown) => debugConsole.error('init error ', error));
      // Both values come from storage, so they are not written back. Setting them now makes them
      // known before the device facts arrive.
      if (cuid) this.setCuid(cuid, false);
      if (uid) this.login(uid, false);
      if (location.hostname) this.sm.$dm.setGlobal({ h5_dn: location.hostname });
    });
  }

  /** Sets fields for every record. Reserved fields are ignored, and removed from the caller's object. */
  async global(params: Fields): Promise<void> {
    debugConsole.guarded('_global error ', () => {
      if (params.plat) this.sm.$config.set({ plat: params.plat as string });
      // Reserved fields with a value are deleted from the caller's object. Those that are null
      // stay there, and the filter below keeps them out of the global fields.
      for (const key of RESERVED) if ((params[key] ?? null) !== null) Reflect.deleteProperty(params, key);
      this.sm.$dm.setGlobal(Object.fromEntries(Object.entries(params).filter(([key]) => !RESERVED.includes(key))));
    });
  }

  setCuid(i: string, persist = true): void {
    this.sm.$dm.setGlobal({ i });
    if (persist) this.sm.$platform.setStore('cuid', i);
  }

  getCuid = (): string | null => this.sm.$platform.getStore('cuid');

  login(uid?: string | number | null, persist = true): void {
    // No user is recorded as '-1'. An id of 0 is kept, since `??` replaces just null and
    // undefined.
    const paid = uid ?? '-1';
    this.sm.$dm.setGlobal({ paid });
    if (persist) this.sm.$platform.setStore('uid', String(paid));
  }

  track(name: string, params?: Fields): void {
    // During a test the record gets an id and its first stage is reported. Otherwise `gid` stays
    // empty.
    const send = (): void => this.sm.track(name, params, this.qa.isActive ? this.qa.begin('h5_t', name).gid : '');
    this.configured.ready(() => debugConsole.guarded('track error ', send));
  }

  pageShow(path?: string): void {
    debugConsole.guarded('pageShow error ', () => {
      this.$page.parseUrl(path);
      this.$page.onShow();
    });
  }

  pageHide(path?: string): void {
    debugConsole.guarded('pageHide error ', () => {
      this.$page.parseUrl(path);
      this.$page.onHide();
    });
  }

  clearCache = (): void => debugConsole.guarded('clearViewCache error ', () => this.$page.clearViewCache());
  stop = (): void => debugConsole.guarded('stop error ', () => this.sm.stop());
  start = (): void => debugConsole.guarded('start error', () => this.sm.start());

  private waitForApp(timeout: number): void {
    // Sending resumes at the app's answer or at the time limit, whichever comes first. Without an
    // app the probe never settles, so the timer is what ends the pause. A late answer calls
    // `start` again, which has no effect on open gates.
    const timer = setTimeout(this.start, Math.min(timeout, LONGEST_WAIT_FOR_APP_MS));
    this.stop();
    void this.sm.$platform.probeNative().then(() => {
      clearTimeout(timer);
      this.start();
    });
  }
}
