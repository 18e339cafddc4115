import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import { later } from './later';
import type { Requests } from './requests';

type Listener = (value: unknown) => void;

const NO_POLL = { status: false, during: 5000 };

/** The machine. */
export const createSystem = (requests: Requests) => {
  const { ask } = requests;
  return {
    systemLock: (callback: Listener) => requests.stream('EV2SystemLock', callback),
    listenNetwork: (options: object = NO_POLL, callback?: Listener) =>
      requests.stream(
        'EV2ListenNetwork',
        (networks?: unknown[]) => {
          write('EV2ListenNetworkSpeed', networks);
          if (networks) callback?.(networks[0]);
        },
        options,
      ),
    listenVolume: (options: object = NO_POLL, callback?: Listener) =>
      requests.stream(
        'EV2ListentVolume',
        (volume: unknown) => {
          write('EV2ListentVolume', volume);
          callback?.(volume);
        },
        options,
      ),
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

/** Toasts and dialogs over the room are still to come; pages get a handle at once all the same. */
export function createClientUI(client: PageMessenger) {
  const asked = later(client, 'clientUI', ['toast', 'dialog']);
  const show = (name: string) => () => {
    void (asked[name]() as Promise<unknown>).catch((error: unknown) => write(`clientUI.${name}`, error));
    return { close: () => {} };
  };
  return { toast: show('toast'), dialog: show('dialog') };
}
