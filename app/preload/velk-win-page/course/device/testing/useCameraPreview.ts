// The camera on the device page. Its preview starts as soon as it is chosen.
import { computed, reactive, type Ref } from 'vue';
import { pageStorage } from '../../../shell/storage';
import { homeAppStore } from '../../../shell/store';
import type { Devices } from '../deviceList';
import { log } from '../log';
import { MediaDeviceHelper } from '../MediaDeviceHelper';
import { sendDeviceChoice } from '../sendDeviceChoice';
import { type DeviceOption, LOADING } from './useSoundChecks';

const NO_CAMERA: DeviceOption = { id: 0, name: '未检测到摄像头' };

const noFault = { noCamera: false, switchCameraError: false, openCameraError: false };

export function useCameraPreview(video: Readonly<Ref<HTMLVideoElement | null>>) {
  const { getters } = homeAppStore;
  const camera = reactive({
    ...{ id: LOADING.id, options: [LOADING] },
    ...noFault,
    /** Whether the preview has started or failed. */
    isPlaying: false,
  });
  const isFailed = computed(() => camera.noCamera || camera.switchCameraError || camera.openCameraError);

  /** The number of the latest preview. The results of earlier ones are ignored. */
  let preview = 0;

  function close(): void {
    preview++;
    MediaDeviceHelper.closeCamera();
    camera.isPlaying = false;
  }

  function leave(): void {
    close();
    Object.assign(camera, noFault);
  }

  async function open(): Promise<void> {
    const own = preview;
    let isOpen = true;
    try {
      await MediaDeviceHelper.openCamera(video.value!);
    } catch (failure) {
      isOpen = false;
      if (own === preview) log(`【设备检测】打开摄像头失败：${JSON.stringify(failure)}`);
    }
    if (own !== preview) return;
    camera.isPlaying = true;
    camera.openCameraError = !isOpen;
    if (isOpen) camera.switchCameraError = false;
  }

  function choose(id: string): void {
    close();
    if (!id || id === String(NO_CAMERA.id)) return;
    camera.id = id;
    const chosen = camera.options.find((option) => option.id === id);
    if (!getters.isMac) {
      pageStorage.set('cameraId', id);
      if (chosen) pageStorage.set('cameraName', chosen.name);
    }
    if (!chosen) {
      Object.assign(camera, { isPlaying: true, switchCameraError: true });
      return;
    }
    MediaDeviceHelper.switchCamera(id);
    void open();
    sendDeviceChoice(id, 'camera');
  }

  const showNone = () => Object.assign(camera, { options: [NO_CAMERA], id: NO_CAMERA.id, noCamera: true });

  function take({ cameraDevices, defaultCameraId }: Devices): void {
    if (cameraDevices.length === 0) return void showNone();
    Object.assign(camera, { options: cameraDevices, noCamera: false });
    choose(defaultCameraId);
  }

  /**
   * Call this before the lists are loaded again. The list of cameras stays usable, since the pupil has just opened it.
   */
  function forget(): void {
    close();
    Object.assign(camera, noFault, { options: [{ ...LOADING, id: camera.id }] });
  }

  return { camera, isFailed, take, choose, showNone, forget, leave };
}
