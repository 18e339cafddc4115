import { BeforeClass } from '@/business/BaseLaunchService';
import { isOn } from '@/common/application/flags';
import { commandLine, runtimeOption } from '@/config/commandLine';
import { isCoreLayout } from '@/config/layout';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host, type HostApp } from '@/shell';
import { APPInitLog } from '@/logger';
import HostEventHandle from './AppEvents';
import { createPPAPIJson, getLockStatus, setupCommandLine, setupPlugins, tryCallHost } from './helper';
import { sessionHandle } from './sessionHandle';

/** Starts this client, or reaches the one that runs. */
const ownCommand = [
  ...(isCoreLayout ? ['env', 'KRV_CONFIG_MODE=core'] : []),
  process.execPath,
  process.argv[1],
  ...runtimeOption,
  ...(commandLine.data ? ['--data', commandLine.data] : []),
  '--',
];

/** Prepares the host for the client before it is ready, and a few things of the host right after. */
export class HostCore {
  private static instance: HostCore | undefined;

  readonly app: HostApp = host.app;
  readonly sessionHandle = sessionHandle;
  _appConfig = studentAppConfig;

  static getInstance(): HostCore {
    return (this.instance ??= new HostCore());
  }

  _bootstrap(appConfig: typeof studentAppConfig): void {
    this._appConfig = appConfig;
    const config = this.config();
    for (const step of [setupCommandLine, () => createPPAPIJson(config), setupPlugins]) this._whenLockCheck(step);
    host.system
      .register(ownCommand, config.appUrlScheme)
      .catch((error: unknown) => APPInitLog.error('host registration', error));
    this._whenLockCheck(() => this._initHostAppEvent());
  }

  /** Only the one instance of its data folder goes on; any other ends at once. A failure of `fn` stops nothing. */
  _whenLockCheck(fn: () => void): void {
    if (!getLockStatus()) {
      this._exit();
      return;
    }
    try {
      fn();
    } catch (error) {
      APPInitLog.error('host', error);
    }
  }

  _initHostAppEvent(): void {
    new HostEventHandle()._bootstrap().catch((error: unknown) => APPInitLog.error('host events', error));
    const { tips } = this.config();
    if (isOn(tips)) sessionHandle.updateCookie(`__tips__=${String(tips)}`);
  }

  /** Once the host is ready and the network has been looked at. */
  _initHostBiz(): void {
    void tryCallHost(this.config());
    this._handleSecondInstance();
  }

  _handleSecondInstance(): void {
    this.app.on('second-instance', (argv) => BeforeClass.handleSecondInstance(argv));
  }

  _getLockStatus = (): boolean => getLockStatus();
  _relaunch = (args?: string[]): void => this.app.relaunch(args);
  _exit = (): void => this.app.exit();
  _quit = (): void => this.app.quit();
  _crashHandle(): void {}

  private config() {
    if (!this._appConfig._config) throw new Error('app config is null');
    return this._appConfig._config;
  }
}

export default HostCore.getInstance();
