/*
 * Joins the configuration, the data pool, the rule composer and the logger, which reach one
 * another through the core. `init` collects device facts, puts them into the global fields, starts
 * loading the rules and lets held records go. Manual records pass the `running` gate and then
 * `sendGate` before they reach the logger, while records made from rules go through the composer's
 * own gate.
 */
import { DataPoolManager } from './DataPoolManager';
import { debugConsole } from './DebugConsole';
import { ReadyGate } from './ReadyGate';
import { RuleComposer } from './RuleComposer';
import { type Fields, type SdkConfig, tracked } from './types';
import type { WebPlatform } from './WebPlatform';

class Config {
  private values: SdkConfig = { debug: true, buildInTraking: true };

  get = (): SdkConfig => this.values;

  set(more: SdkConfig): void {
    // A new object replaces the old one, so a result of an earlier `get` does not change. A key
    // given as `undefined` still overwrites.
    this.values = { ...this.values, ...more };
  }
}

class LogSender {
  constructor(private readonly core: TrackCore) {}

  /**
   * Returns before the sending has finished. A failure is logged here and does not reach the
   * caller.
   */
  send(data: Fields): Fields {
    const { debug, logUrl: url, env, logH5Flag } = this.core.$config.get();
    if (debug) debugConsole.pushRecord(data);
    this.core.$platform.sendLog({ url, env, data, logH5Flag }).then(
      () => debugConsole.log('上报成功', data),
      (error: unknown) => debugConsole.error('上报失败', data, error),
    );
    return data;
  }
}

export class TrackCore {
  readonly $config = new Config();
  readonly $dm = new DataPoolManager();
  /**
   * The core passes itself on while it is still being built, so these constructors may store it
   * but not use it yet.
   */
  readonly $logger: LogSender = new LogSender(this);
  readonly $composer: RuleComposer = new RuleComposer(this);
  /** Holds back manual records and page records until the facts about the device are known. */
  readonly sendGate = new ReadyGate();
  /** Closed while sending is paused. */
  private readonly running = ReadyGate.opened();

  constructor(readonly $platform: WebPlatform) {}

  init(callback?: () => void): void {
    const platform = this.$platform;
    Promise.all([platform.getSystemInfo(), platform.getNetworkInfo(), platform.getCUID()])
      .then(([{ system, screenWidth, screenHeight, browser }, { networkType }, i]) => {
        // For example, 'android 13' gives `fr` 'android' and `sv` '13'.
        const [fr, sv] = system.split(' ');
        this.$dm.setGlobal({ sv, s: `${screenWidth}*${screenHeight}`, fr, l: networkType, i, av: browser });
        if (this.$config.get().zpID) this.$composer.update();
        // With `__bd_zpID`, the composer opens the gate: the rule host says where the records go.
        if (!tracked.__bd_zpID) this.sendGate.open();
        callback?.();
      })
      .catch((error: unknown) => debugConsole.error('vd SDK init error', error));
  }

  track(given: string, params?: Fields, gid = ''): void {
    const name = given.trim();
    const send = (): void => {
      const { $global, $common } = this.$dm;
      const namesPage = $global.sdkType && $global.sdkType !== 'general';
      // `params` can replace `name` and global fields, but not `t` or `gid`. The common fields
      // come last and win over all of these.
      this.$logger.send({ ...$global, name, ...params, t: Date.now(), gid, ...(namesPage ? $common : {}) });
    };
    this.running.ready(() => this.sendGate.ready(send));
  }

  stop(): void {
    this.running.close();
    // The composer has a gate of its own, so both must be closed to pause manual and rule records
    // alike.
    this.$composer.stop();
  }

  start(): void {
    this.$composer.start();
    this.running.open();
  }
}
