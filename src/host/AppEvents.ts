import { apmTool } from '@/common/monitor';
import { willStartAgain } from '@/common/application/startsAgain';
import { isWebAddress } from '@/common/application/windows/open';
import { IAPMToolPointName } from '@/enum/common';
import type { HostEvent } from '@/enum/globalEvents';
import { host, type HostApp, type HostPower, type ProcessGone } from '@/shell';
import globalEventHub, { IAppGlobalEventEnum as Event } from '@/lifecycle/AppEvent';
import { APPInitLog, BwLog } from '@/logger';
import { messageOf } from '@/utils/errors';

const eventOf = (type: HostEvent['type'], more?: Partial<HostEvent>): HostEvent => ({
  type,
  preventDefault() {},
  ...more,
});

/** Turns events of the host and the system into global events, and logs failures that nothing else has caught. */
export default class HostEventHandle {
  constructor(
    private readonly app: HostApp = host.app,
    private readonly power: HostPower = host.power,
  ) {}

  async _bootstrap(): Promise<void> {
    this.passOn();
    this.logFailures();
  }

  private passOn(): void {
    const { app, power } = this;
    app.on('fault', (text) => {
      BwLog.error(text);
      if (app.failure) willStartAgain();
    });
    app.on('ready', () => globalEventHub.emit(Event.APP_READY, eventOf('ready')));
    app.on('child-gone', (details) =>
      processGone('child', details, () =>
        globalEventHub.emit(Event.CHILD_PROCESS_GONE, eventOf('child-gone'), details),
      ),
    );
    app.on('page-gone', (page, details) =>
      processGone('render', details, () =>
        globalEventHub.emit(Event.RENDER_PROCESS_GONE, eventOf('page-gone', { page }), details),
      ),
    );
    app.on('before-quit', (event) => globalEventHub.emit(Event.APP_BEFORE_QUIT, eventOf('before-quit', event)));
    app.on('will-quit', () => globalEventHub.emit(Event.APP_WILL_QUIT, eventOf('will-quit')));
    app.on('quit', (exitCode) => globalEventHub.emit(Event.APP_QUIT, eventOf('quit'), exitCode));
    app.on('activate', () => globalEventHub.emit(Event.ACTIVATE, eventOf('activate')));
    app.on('turned-away', (_page, url, mayOpen) => {
      if (!mayOpen || !(isWebAddress(url) || /^mailto:/i.test(url))) return APPInitLog.warn('拒绝离开页面', url);
      APPInitLog.info('在浏览器中打开', url);
      void host.system.openAddress(url);
    });
    app.on('certificate-error', (page, url, error, answer) =>
      globalEventHub.emit(Event.APP_CERTIFICATE_ERROR, eventOf('certificate-error'), page, url, error, null, answer),
    );

    const powerEvents = {
      'lock-screen': Event.APP_LOCK_SCREEN,
      'unlock-screen': Event.APP_UNLOCK_SCREEN,
      suspend: Event.APP_SUSPEND,
      resume: Event.APP_RESUME,
    } as const;
    for (const name of Object.keys(powerEvents) as (keyof typeof powerEvents)[]) {
      power.on(name, () => {
        APPInitLog.error(powerEvents[name]);
        globalEventHub.emit(powerEvents[name], true);
      });
    }
  }

  /** With these listeners, such a failure does not end the process. */
  private logFailures(): void {
    process.on('uncaughtException', (error: unknown) => {
      const isError = error instanceof Error;
      APPInitLog.error(messageOf(error), isError ? error.stack : '');
      APPInitLog.error(`Caught exception: ${isError ? String(error) : messageOf(error)}`);
    });
    process.on('unhandledRejection', (reason) => APPInitLog.error('unhandledRejection: ', reason));
  }
}

function processGone(kind: 'child' | 'render', { reason }: ProcessGone, emit: () => void): void {
  APPInitLog.error(`${kind} process-gone`, reason);
  emit();
  apmTool._log2APMV2({ point: IAPMToolPointName.ROOM_CRASH, type: `${kind}-process-gone`, reason });
}
