import { handleTipsValue, makeUserAgent } from './helper';
import { readRuntimeFile } from './runtimeFile';
import type { RuntimeConfig } from './runtimeTypes';

/** The running client's configuration, and who is logged in. Changes are not written to the runtime file. */
export class AppConfig {
  private static instance: AppConfig | undefined;

  _config: RuntimeConfig | null = null;
  private uid: string | number | null = null;
  private RAVOZO = '';
  private userAgent = '';

  static getInstance(): AppConfig {
    return (this.instance ??= new AppConfig());
  }

  _bootstrap(): void {
    this._loadConfig(readRuntimeFile().config);
  }

  _loadConfig(config: RuntimeConfig): void {
    config.tipsValue = handleTipsValue(config);
    this._config = config;
  }

  _get<Key extends keyof RuntimeConfig>(key: Key): RuntimeConfig[Key] {
    return this.loaded()[key];
  }

  /** @offered */
  _set<Key extends keyof RuntimeConfig>(key: Key, value: RuntimeConfig[Key]): void {
    this.loaded()[key] = value;
  }

  /** Returns "" while nobody is logged in. */
  _getUid(): string | number {
    return this.uid || '';
  }

  _setUid(uid: string | number): void {
    this.uid = uid;
  }

  /** Returns the value of the session cookie. @offered */
  _getRAVOZO(): string {
    return this.RAVOZO;
  }

  /** @offered */
  _setRAVOZO(cookie: string): void {
    this.RAVOZO = cookie;
  }

  /** Made only once, so that all requests of a run carry the same user agent. */
  _getUserAgent(): string {
    return (this.userAgent ||= makeUserAgent(this.loaded()));
  }

  private loaded(): RuntimeConfig {
    if (!this._config) throw new Error('app config is null');
    return this._config;
  }
}

export const studentAppConfig = AppConfig.getInstance();
