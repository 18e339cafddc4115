import type { MessageNameV2 } from '../../sharedIPC/v2/messages';
import { write } from '../pageConsole';
import { systemMethods, type systemSenders } from './methods';
import { methodsOf, type OwnMethods, type Requests } from './requests';

const NO_POLL = { status: false, during: 5000 };

/** `ZI2Dodeve.system`: the machine. */
export function createSystem(requests: Requests) {
  const { stream } = requests;
  const poll = (channel: MessageNameV2, failure: string, options: object, hear: (value: never) => void): void => {
    try {
      stream(channel, hear, options);
    } catch (error) {
      write(failure, error);
    }
  };
  const listeners = {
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
  } satisfies OwnMethods<typeof systemSenders>;
  return { ...listeners, ...methodsOf(systemMethods, requests) };
}
