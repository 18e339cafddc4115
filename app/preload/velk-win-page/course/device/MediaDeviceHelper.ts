// The pages use microphones, speakers and cameras only through this class.
import { conf } from '../../shell/conf';
import { pageStorage } from '../../shell/storage';
import { Capture } from './Capture';
import { clientIds, type DeviceEntry, type Devices, listDevices, noDevices } from './deviceList';
import { log, logFailure } from './log';

export interface DeviceResult {
  errNo: 0 | 1;
  /** Empty, the error, or the client's answer if that was not "success". */
  errMsg: unknown;
  nativeMethod: string;
}

/** The record of a failure, with which an operation rejects. */
export class DeviceFailure extends Error implements DeviceResult {
  readonly errNo = 1;

  constructor(
    readonly nativeMethod: string,
    readonly errMsg: unknown,
  ) {
    super(String(errMsg));
  }

  toJSON = () => ({ errNo: this.errNo, errMsg: this.message, nativeMethod: this.nativeMethod });
}

/** From 0 to 100. */
export type LevelCallback = (level: number) => void;

export interface TestSound {
  audioFile: string;
  bRepeat: boolean;
  spkSoundLevelCb?: LevelCallback;
}

const VOLUME_EVERY_MS = 500;

const done = (nativeMethod: string): DeviceResult => ({ errNo: 0, errMsg: '', nativeMethod });

/** Runs an operation that returns "success" or the reason for its failure. */
async function settle(nativeMethod: string, attempt: () => Promise<string>): Promise<DeviceResult> {
  const answer: unknown = await attempt().catch((error: unknown) => error);
  return answer === 'success' ? done(nativeMethod) : { errNo: 1, errMsg: answer, nativeMethod };
}

function fail(nativeMethod: string, error: unknown, what = `${nativeMethod} error`): never {
  logFailure(what, error);
  throw new DeviceFailure(nativeMethod, error);
}

const browserIdOf = (entries: DeviceEntry[], id: string): string | undefined =>
  entries.find((entry) => entry.id === id)?.deviceId;

export class MediaDeviceHelper {
  static devices: Devices = noDevices();
  private static mediaDevice?: typeof conf.KCefClient.MediaDevices;

  private static readonly camera = new Capture();
  /** The element that shows the camera. */
  private static canvasDom?: HTMLVideoElement;

  private static readonly microphone = new Capture();
  private static micSoundLevelCb?: LevelCallback;
  private static graph?: AudioContext;
  private static recorder?: MediaRecorder;

  /** Plays the test sound. */
  private static AUDIO?: HTMLAudioElement;
  private static timer?: number;

  /** Call this first, each time a page begins to use the devices. */
  static initSDK(): void {
    this.devices = noDevices();
    this.canvasDom = this.micSoundLevelCb = this.AUDIO = this.recorder = undefined;
    this.mediaDevice = conf.KCefClient.MediaDevices ?? window.ZI2Dodeve?.MediaDevices;
    log('MediaDevice initSDK success~');
  }

  /** `skipClientIds` is for macOS, where pages choose devices by the browser's ids. */
  static async getDeviceList(skipClientIds = false): Promise<DeviceResult & { data: Devices }> {
    this.devices = noDevices();
    try {
      const ids = await clientIds(this.mediaDevice, skipClientIds);
      const found = await navigator.mediaDevices.enumerateDevices();
      this.devices = listDevices(found, ids, pageStorage.get('cameraId'));
      return { ...done('getDeviceList'), data: this.devices };
    } catch (error) {
      return fail('getDeviceList', error);
    }
  }

  /** The browser's id is only a preference: if that camera is missing, the browser may open another one. */
  static async openCamera(element: HTMLVideoElement, deviceId?: string): Promise<DeviceResult> {
    try {
      const { cameraDevices, defaultCameraId } = this.devices;
      const wanted = deviceId ?? browserIdOf(cameraDevices, defaultCameraId);
      if (!wanted) throw new Error('没有摄像头');
      this.canvasDom = element;
      element.srcObject = await this.camera.open({ video: { deviceId: wanted } });
      // `play` fails if the camera is closed at once.
      element.play().catch((error: Error) => log(`openCamera ${error.name}`));
      return done('openCamera');
    } catch (error) {
      return fail('openCamera', error);
    }
  }

  static closeCamera(): DeviceResult {
    this.camera.close();
    if (!this.canvasDom) return { errNo: 1, errMsg: 'no camera was opened', nativeMethod: 'closeCamera' };
    this.canvasDom.srcObject = null;
    this.canvasDom.pause();
    return done('closeCamera');
  }

  /** Chooses the camera for the next `openCamera`. */
  static switchCamera(id: string): DeviceResult {
    this.devices.defaultCameraId = id;
    return done('switchCamera');
  }

  /** With `playBack` the pupil hears the microphone. Without `onLevel`, the previous callback gets the levels. */
  static async startRecordAudio(
    onLevel?: LevelCallback,
    playBack = false,
    deviceId?: string,
    record = false,
  ): Promise<DeviceResult> {
    this.endGraph();
    if (onLevel) this.micSoundLevelCb = onLevel;
    try {
      const { micDevices, defaultMicId } = this.devices;
      const wanted = deviceId ?? browserIdOf(micDevices, defaultMicId) ?? '';
      const stream = await this.microphone.open({ audio: { deviceId: wanted } });
      if (record) {
        this.voiceDetect(stream, playBack);
        this.recorder = new MediaRecorder(stream, { audioBitsPerSecond: 64_000 });
        this.recorder.start();
      } else {
        void this.onMicrophoneGranted(stream, playBack);
      }
      return done('startRecordAudio');
    } catch (error) {
      return fail('startRecordAudio', error, 'startRecordAudio');
    }
  }

  static stopRecordAudio(): DeviceResult {
    if (this.recorder?.state === 'recording') this.recorder.stop();
    this.recorder = this.micSoundLevelCb = undefined;
    this.endGraph();
    this.microphone.close();
    return done('stopRecordAudio');
  }

  static switchMic(id: string): Promise<DeviceResult> {
    return settle('switchMic', async () => {
      const answer = await this.mediaDevice!.setDefaultMic({ deviceId: id });
      if (answer === 'success') this.devices.defaultMicId = id;
      return answer;
    });
  }

  /** Measures the level of a microphone that is tested without a recording. */
  static async onMicrophoneGranted(stream: MediaStream, playBack = false): Promise<void> {
    const { graph, source } = this.beginGraph(stream, playBack);
    try {
      await graph.audioWorklet.addModule(this.mediaDevice!.getProcessorFile());
      if (graph.state === 'closed') return;
      const meter = new AudioWorkletNode(graph, 'vumeter');
      meter.port.onmessage = ({ data }: MessageEvent<{ volume?: number } | undefined>) =>
        this.micSoundLevelCb?.(data?.volume ?? 0);
      source.connect(meter).connect(graph.destination);
    } catch (error) {
      logFailure('onMicrophoneGranted error', error);
    }
  }

  /** Measures the level of a recording by its loudest sample. */
  static voiceDetect(stream: MediaStream, playBack = false): void {
    try {
      const { graph, source } = this.beginGraph(stream, playBack);
      const processor = graph.createScriptProcessor(1024, 1, 1);
      processor.onaudioprocess = ({ inputBuffer }) => {
        if (this.recorder?.state !== 'recording') return;
        const peak = Math.max(0, ...inputBuffer.getChannelData(0));
        // Samples of processed sound may be greater than 1.
        this.micSoundLevelCb?.(Math.min(100, Math.round(peak * 100)));
      };
      source.connect(processor).connect(graph.destination);
    } catch (error) {
      logFailure('voiceDetect error', error);
    }
  }

  private static beginGraph(stream: MediaStream, playBack: boolean) {
    const graph = (this.graph = new AudioContext());
    const source = graph.createMediaStreamSource(stream);
    if (playBack) source.connect(graph.destination);
    return { graph, source };
  }

  private static endGraph(): void {
    void this.graph?.close();
    this.graph = undefined;
  }

  /** With `useOutputChoice` (macOS) the sound comes from the chosen speaker, otherwise from the system's. */
  static async startPlayAudio(
    { audioFile, bRepeat, spkSoundLevelCb }: TestSound,
    useOutputChoice = false,
  ): Promise<DeviceResult> {
    const audio = (this.AUDIO ??= new Audio());
    try {
      audio.pause();
      audio.src = audioFile;
      audio.loop = bRepeat;
      if (useOutputChoice) await audio.setSinkId(this.devices.defaultSpkId);
      if (audio !== this.AUDIO) throw new DOMException('stopped meanwhile', 'AbortError');
      await audio.play();
      if (spkSoundLevelCb) this.onSpkSoundLevel(spkSoundLevelCb);
      return done('startPlayAudio');
    } catch (error) {
      return fail('startPlayAudio', error);
    }
  }

  static stopPlayAudio(): DeviceResult {
    this.AUDIO?.pause();
    this.AUDIO = undefined;
    this.endVolumes();
    return done('stopPlayAudio');
  }

  static switchSpk(id: string): Promise<DeviceResult> {
    return settle('switchSpk', async () => {
      const answer = await this.mediaDevice!.setDefaultSpk({ deviceId: id });
      if (answer !== 'success') return answer;
      this.devices.defaultSpkId = id;
      const output = browserIdOf(this.devices.spkDevices, id);
      if (output) await this.AUDIO?.setSinkId(output);
      return answer;
    });
  }

  /** Reports the volume that the system is set to, not how loud the sound is. */
  static onSpkSoundLevel(callback: LevelCallback): void {
    this.endVolumes();
    const timer = window.setInterval(() => {
      this.mediaDevice!.getVolume().then(
        (volume) => timer === this.timer && callback(volume),
        (error: unknown) => {
          if (timer !== this.timer) return;
          logFailure('onSpkSoundLevel', error);
          this.endVolumes();
          callback(0);
        },
      );
    }, VOLUME_EVERY_MS);
    this.timer = timer;
  }

  private static endVolumes(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }
}
