import { onActivated, onDeactivated, onScopeDispose, type Ref } from 'vue';
import { homeAppStore } from '../../../shell/store';
import { log } from '../log';
import { MediaDeviceHelper } from '../MediaDeviceHelper';
import { useCameraPreview } from './useCameraPreview';
import { useSoundChecks } from './useSoundChecks';

/** The device page is kept alive, so each visit lists the devices again, and releases them when it ends. */
export function useDeviceTesting(video: Readonly<Ref<HTMLVideoElement | null>>) {
  const { sound, ...checks } = useSoundChecks();
  const { camera, isFailed, ...preview } = useCameraPreview(video);
  /** The number of the latest request for the lists. The page may be left before the answer comes. */
  let listing = 0;

  async function load(): Promise<void> {
    const own = ++listing;
    try {
      const { data } = await MediaDeviceHelper.getDeviceList(homeAppStore.getters.isMac);
      if (own !== listing) return;
      checks.take(data);
      preview.take(data);
    } catch (failure) {
      if (own !== listing) return;
      preview.showNone();
      log(`【设备检测】getDeviceList：${JSON.stringify(failure)}`);
    }
  }

  function leave(): void {
    listing++;
    checks.stop();
    preview.leave();
  }

  onActivated(() => {
    window._loading = false;
    MediaDeviceHelper.initSDK();
    void load();
  });
  onDeactivated(leave);
  onScopeDispose(leave);

  /** Called when the pupil opens the list of cameras. A missing camera may have been plugged in. */
  function recheckCamera(): void {
    if (!camera.noCamera && !camera.switchCameraError) return;
    preview.forget();
    void load();
  }

  return {
    ...{ sound, choose: checks.choose, toggleCheck: checks.toggleCheck },
    ...{ camera, isFailed, chooseCamera: preview.choose, recheckCamera },
  };
}
