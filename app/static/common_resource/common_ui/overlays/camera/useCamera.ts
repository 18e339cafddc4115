// The camera, borrowed from the other pages of the room for as long as the overlay lives.
import { onScopeDispose, type Ref, ref } from 'vue';
import { StoreSyncAction } from '@kit/classroom/events';
import { taggedLog } from '@kit/classroom/log';
import { classroomStore } from '@kit/classroom/store/classroomStore';
import { syncStoreAction } from '@kit/classroom/sync';
import type { Overlay } from '../useOverlay';

export const log = taggedLog('[common-ui] [CameraUpload]');

export const PHOTO = { width: 484, height: 272 };
const ATTEMPTS = 4;
/** How long to wait, because the other pages do not report that they have released the camera or taken it again. */
const LET_GO_MS = 1000;
const TAKE_AGAIN_MS = 3000;

async function claim(isTaken: boolean): Promise<void> {
  syncStoreAction(StoreSyncAction.setOpenMyCamera, isTaken);
  await classroomStore.dispatch(StoreSyncAction.setOpenMyCamera, isTaken);
}

export function useCamera(overlay: Overlay, video: Readonly<Ref<HTMLVideoElement | null>>) {
  const isCameraStreamComing = ref(false);
  let stream: MediaStream | undefined;

  function stop(): void {
    stream?.getTracks().forEach((track) => track.stop());
    stream = undefined;
  }
  onScopeDispose(stop);

  async function attempt(failures: number): Promise<boolean> {
    try {
      stream = await navigator.mediaDevices.getUserMedia({ audio: false, video: { ...PHOTO, facingMode: 'user' } });
      if (overlay.isOver) throw new Error('closed meanwhile');
      if (stream.getVideoTracks().length === 0) throw new Error('没有摄像头');
      video.value!.srcObject = stream;
      await video.value!.play();
      log.info('开启摄像头完成！开始拍照');
      return (isCameraStreamComing.value = true);
    } catch (error) {
      stop();
      log.info('开启摄像头失败, 错误为 ', error, '进行重试，目前重试次数 ', failures);
      return false;
    }
  }

  /** Returns whether the camera could be opened, after some attempts. */
  async function open(): Promise<boolean> {
    for (let failures = 0; ; failures++) {
      await claim(true);
      await overlay.wait(LET_GO_MS * Math.max(1, failures));
      if (await attempt(failures)) return true;
      if (overlay.isOver || failures + 1 === ATTEMPTS) return false;
      await claim(false);
      await overlay.wait(TAKE_AGAIN_MS);
    }
  }

  function handBack(): void {
    if (stream) log.info('摄像头关闭成功，进行归还 ');
    stop();
    void claim(false);
  }

  // The class needs its camera back even if the view is destroyed from outside, for example by the help centre.
  addEventListener('pagehide', handBack);
  onScopeDispose(() => removeEventListener('pagehide', handBack));

  return { isCameraStreamComing, open, handBack };
}
