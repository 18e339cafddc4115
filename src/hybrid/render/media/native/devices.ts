import type { PageMessenger } from '../../../sharedIPC/messenger';
import { write } from '../../pageConsole';
import { askMedia } from '../mainProcess';
import { Emitter } from './Emitter';

/** The devices by their names. `isDefault` marks a default device that the browser's device groups do not show. */
export type SoundDevices = Record<string, { id: string; isDefault?: true }>;

export interface Camera {
  deviceName: string;
  deviceId: string;
}

/** The browser lists the system's default devices a second time under these ids. */
const ALIASES = ['default', 'communications'];

/** On Windows the browser adds a device's maker and model, or how it is connected: "麦克风 (Headset) (046d:0a8f)". */
const plainName = (label: string): string => label.replace(/ \((?:[\da-f]{4}:[\da-f]{4}|Bluetooth)\)$/i, '');

const devicesOf = async (kind: MediaDeviceKind): Promise<MediaDeviceInfo[]> =>
  (await navigator.mediaDevices.enumerateDevices()).filter(
    (device) => device.kind === kind && !ALIASES.includes(device.deviceId),
  );

/** The browser names devices only to a site that has opened one. It tries the microphone first, which has no lamp. */
async function unveilDevices(): Promise<void> {
  for (const kind of ['audio', 'video'] as const) {
    if ((await devicesOf(`${kind}input`)).every(({ deviceId }) => deviceId)) continue;
    const stream = await navigator.mediaDevices
      .getUserMedia({ [kind]: true })
      .catch((error: Error) => write(`MediaDevice no ${kind} input`, error.name));
    for (const track of stream?.getTracks() ?? []) track.stop();
  }
}

/** The classes behind `MediaDevices`. */
export function nativeDevices(client: PageMessenger) {
  /** The system does not know the browser's ids. A device gets the system's id if the system has one for its name. */
  async function soundDevices(kind: MediaDeviceKind, table: 'microphones' | 'speakers'): Promise<SoundDevices> {
    const [devices, known] = await Promise.all([devicesOf(kind), askMedia(client, 'soundDeviceIds')]);
    const ids = new Map(Object.entries(known[table]));
    return Object.fromEntries(
      devices.map(({ label, deviceId }) => {
        const id = ids.get(label) ?? ids.get(plainName(label)) ?? deviceId;
        return [label, { id, ...(known.chosen.includes(id) && { isDefault: true }) }];
      }),
    );
  }

  /** The browser's real-time engine needs no start. This only tells whether the page has it. */
  class KrvRTCSDK {
    isReady = false;

    init(): void {
      if (!navigator.mediaDevices) throw new Error('this page has no media devices');
      this.isReady = true;
    }

    releaseSDK(): void {
      this.isReady = false;
    }
  }

  /** Reads the devices each time, since they come and go. */
  class QmsAVSourceManager extends Emitter<{ SourceManagerInitCb: [code: number, message: string] }> {
    init(): void {
      unveilDevices().then(
        () => this.emit('SourceManagerInitCb', 0, 'success'),
        (error: Error) => this.emit('SourceManagerInitCb', -1, error.message),
      );
    }

    release(): void {
      this.removeAllListeners();
    }

    getAllMicInfo(): Promise<SoundDevices> {
      return soundDevices('audioinput', 'microphones');
    }

    getAllSpkInfo(): Promise<SoundDevices> {
      return soundDevices('audiooutput', 'speakers');
    }

    async getAllCamInfo(): Promise<Camera[]> {
      return (await devicesOf('videoinput')).map(({ label, deviceId }) => ({ deviceName: label, deviceId }));
    }
  }

  return { KrvRTCSDK, QmsAVSourceManager };
}

export type NativeDevices = ReturnType<typeof nativeDevices>;
