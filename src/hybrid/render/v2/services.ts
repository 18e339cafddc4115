import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import { write } from '../pageConsole';
import type { Requests } from './requests';

const NO_POLL = { status: false, during: 5000 };

/** The machine. */
export const createSystem = ({ ask, stream }: Requests) => {
  const poll = (channel: MessageNameV2, failure: string, options: object, hear: (value: never) => void): void => {
    try {
      stream(channel, hear, options);
    } catch (error) {
      write(failure, error);
    }
  };
  return {
    systemLock: (callback: (isLocked: boolean) => void) => stream('EV2SystemLock', callback),
    listenNetwork: (options: object = NO_POLL, callback?: (network: unknown) => void) =>
      poll('EV2ListenNetwork', 'listenNetworkError', options, (networks?: unknown[]) => {
        write('EV2ListenNetworkSpeed', networks);
        if (networks) callback?.(networks[0]);
      }),
    listenVolume: (options: object = NO_POLL, callback?: (volume: number) => void) =>
      poll('EV2ListentVolume', 'listentVolumeError', options, (volume: number) => {
        write('EV2ListentVolume', volume);
        callback?.(volume);
      }),
    getVolume: () => ask('EV2GetVolume'),
    getNetwork: () => ask('EV2GetNetwork'),
    getAppInfo: () => ask('EV2GetAppInfo'),
    getCpuUsage: () => ask('EV2GetCpuUsage'),
  };
};

/** What players and pages report. */
export const createMonitor = ({ ask, plain }: Requests) => ({
  nodePlayerError: plain('EV2NodePlayerError'),
  nodePlayerUbs: plain('EV2NodePlayerUbs'),
  getSimpleLog: () => ask('EV2GetSimpleLog'),
  markPerfLog: (extMsg: unknown) => ask('EV2MarkPerfLog', { extMsg }),
});
