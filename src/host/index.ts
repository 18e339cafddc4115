import { dirname, join, relative } from 'node:path';
import { BeforeClass } from '@/business/BaseLaunchService';
import { isOn } from '@/common/application/flags';
import { willStartAgain } from '@/common/application/startsAgain';
import { commandLine, runtimeOption } from '@/config/commandLine';
import { CODE_SRC_PATH, isCoreLayout } from '@/config/layout';
import { studentAppConfig } from '@/config/studentAppConfig';
import { host, type HostApp } from '@/shell';
import { isWindows } from '@/utils/platform';
import { APPInitLog } from '@/logger';
import HostEventHandle from './AppEvents';
import { createPPAPIJson, getLockStatus, setupCommandLine, setupPlugins, tryCallHost } from './helper';
import { sessionHandle } from './sessionHandle';

const starter = join(CODE_SRC_PATH, 'index/starter.js');

/** The command that starts this client, or passes its arguments to the one that already runs. */
const ownCommand = [
  ...(isCoreLayout ? ['env', 'KRV_CONFIG_MODE=core'] : []),
  process.execPath,
  ...process.execArgv,
  ...(isWindows ? [starter, relative(dirname(starter), process.argv[1])] : [process.argv[1]]),
  ...runtimeOption,
  ...(commandLine.data ? ['--data', commandLine.data] : []),
  '--',
];

/** By then the home window is usually there. */
const HELPER_AFTER_MS = 5000;

/** Prepares the host for the client. Only `_initHostBiz` runs after the host is ready, and everything else before. */
export class HostCore {
  private static instance: HostCore | undefined;

  readonly app: HostApp = host.app;
  /** @offered */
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

  /** Ends this process if another one has the same data folder. Otherwise calls `fn`, whose failure is only logged. */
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

  /** Call this when the host is ready and the network has been checked. */
  _initHostBiz(): void {
    // While Node.js starts a process, it does nothing else, and the home window would open later.
    setTimeout(() => void tryCallHost(this.config()), HELPER_AFTER_MS).unref();
    this._handleSecondInstance();
  }

  _handleSecondInstance(): void {
    this.app.on('second-instance', (argv) => BeforeClass.handleSecondInstance(argv));
  }

  _getLockStatus = (): boolean => getLockStatus();
  _exit = (): void => this.app.exit();

  // @offered: the next three.
  _relaunch = (args?: string[]): void => {
    willStartAgain();
    this.app.relaunch(args);
  };
  _quit = (): void => this.app.quit();
  _crashHandle(): void {}

  private config() {
    if (!this._appConfig._config) throw new Error('app config is null');
    return this._appConfig._config;
  }
}

export default HostCore.getInstance();
