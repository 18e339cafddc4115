import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import { askMedia, mediaFacts } from './mainProcess';
import { type Camera, type NativeDevices, nativeDevices, type SoundDevices } from './native/devices';

type Manager = InstanceType<NativeDevices['QmsAVSourceManager']>;

function createMediaDevices(client: PageMessenger) {
  let sdk: InstanceType<NativeDevices['KrvRTCSDK']> | undefined;
  let manager: Manager | undefined;
  /** Calls of `initSDK` that have no answer yet. */
  const waiting: ((isReady: boolean) => void)[] = [];
  const answer = (isReady: boolean): void => waiting.splice(0).forEach((done) => done(isReady));

  /** Logs the question, and returns the manager that answers it. There is none before `initSDK` has resolved. */
  function managerFor(question: string): Manager | undefined {
    write(`MediaDevice ${question}`, MediaDevice.hasInit);
    return MediaDevice.hasInit ? manager : undefined;
  }

  class MediaDevice {
    static hasInit = false;
    static readonly deviceInfo = null;
    static readonly sdkVersion = 930;

    /** Resolves with true whatever the manager reports, and with false if `releaseSDK` comes first. */
    static async initSDK(): Promise<boolean> {
      write('MediaDevice initsdk');
      manager?.release();
      sdk?.releaseSDK();
      const { KrvRTCSDK, QmsAVSourceManager } = nativeDevices(client);
      sdk = new KrvRTCSDK();
      sdk.init();
      manager = new QmsAVSourceManager();
      manager.on('SourceManagerInitCb', () => {
        MediaDevice.hasInit = true;
        answer(true);
      });
      manager.init();
      return new Promise((done) => waiting.push(done));
    }

    static releaseSDK(): void {
      manager?.release();
      sdk?.releaseSDK();
      manager = sdk = undefined;
      MediaDevice.hasInit = false;
      answer(false);
    }

    static getMicList = async (): Promise<SoundDevices> => managerFor('getMicList')?.getAllMicInfo() ?? {};
    static getSpkList = async (): Promise<SoundDevices> => managerFor('getSpkList')?.getAllSpkInfo() ?? {};
    static getCameraList = async (): Promise<Camera[]> => managerFor('getCameraList')?.getAllCamInfo() ?? [];

    /** Returns the address for `audioWorklet.addModule`. The file registers the processor "vumeter". */
    static getProcessorFile = (): string => mediaFacts(client).processorFile;

    /** The volume of the system's output, 0 to 100. It is 0 if the output is muted. */
    static getVolume = () => askMedia(client, 'getVolume');
    static setDefaultMic = (device: { deviceId: string }) => askMedia(client, 'setDefaultMic', device);
    static setDefaultSpk = (device: { deviceId: string }) => askMedia(client, 'setDefaultSpk', device);
  }
  return MediaDevice;
}

export type MediaDevices = ReturnType<typeof createMediaDevices>;

let ofPage: MediaDevices | undefined;

/** Microphones, speakers and cameras. A page with both generations of the page API has the same object in both. */
export const mediaDevicesOf = (client: PageMessenger): MediaDevices => (ofPage ??= createMediaDevices(client));
