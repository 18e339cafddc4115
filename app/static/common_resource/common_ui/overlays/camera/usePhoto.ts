/*
 * Leads the pupil from the camera's live picture to an uploaded photo. After mounting, a loading
 * animation runs until `useCamera` has opened the camera or given up. `takePictures` then freezes
 * a frame as a JPEG data URL, and `upload` passes it to the class's page. The answer can arrive
 * through the callback or through the `OnReturnData` event, and both lead to `hearAnswer`. Success
 * confirms the overlay and closes it, while a failure keeps the photo so that it can be sent
 * again.
 */
import { onMounted, onScopeDispose, ref, useTemplateRef } from 'vue';
import { withNumbers } from '@/enum/answers';
import { ClassroomBusKey } from '@kit/classroom/events';
import { emitEvent, pageApi, useEvent } from '@kit/classroom/pageApi';
import { classroomBus } from '@kit/classroom/sync';
import { ActionName } from '@kit/overlays/names';
import { cameraLoading } from '../../art/effects';
import type { Overlay } from '../useOverlay';
import { useAnimations } from '../vectorAnimation';
import { log, PHOTO, useCamera } from './useCamera';

/** The answer of the class's page, which uploads the photo. */
interface UploadAnswer {
  errNo?: number;
  errStr?: string;
  data?: { pid?: string; width?: number; height?: number; url?: string };
}

/** If the class's page has not answered by then, the pupil can send the photo again. */
const ANSWER_WITHIN_MS = 30_000;

/** Takes and uploads a photo. The component must have template refs named "video", "canvas" and "loading". */
export function usePhoto(overlay: Overlay) {
  const video = useTemplateRef<HTMLVideoElement>('video');
  const canvas = useTemplateRef<HTMLCanvasElement>('canvas');
  const loading = useTemplateRef<HTMLElement>('loading');
  const { isCameraStreamComing, open, handBack } = useCamera(overlay, video);
  const animations = useAnimations('[common-ui] [CameraUpload] error');
  const photoBase64 = ref('');
  /** The photo is on its way. */
  const isSending = ref(false);
  // Does nothing until the first upload, because `hearAnswer` calls it even if an event comes
  // before that.
  let stopWaiting = (): void => {};

  // The success path, the failed start and the close event all end here, so the camera is given
  // back before the overlay closes.
  function close(): void {
    handBack();
    overlay.close();
  }

  // Without data, as after a failed start, the result has an empty `pid` and sizes of 0. A `pid`
  // such as "abc.jpg" is cut at its first dot to "abc".
  function finish(status: 0 | -1, { pid = '', width = 0, height = 0, url = '' }: UploadAnswer['data'] = {}): void {
    log.info('trigger onConfirmClick');
    overlay.confirm({ pid: String(pid).split('.')[0], width, height, url, status });
    close();
  }

  function takePictures(): void {
    if (!isCameraStreamComing.value) return;
    log.info('进行拍照');
    canvas.value!.getContext('2d')!.drawImage(video.value!, 0, 0, PHOTO.width, PHOTO.height);
    photoBase64.value = canvas.value!.toDataURL('image/jpeg');
    // Logs are sent to the school's support, so they must not contain the pupil's picture.
    log.info('拍照数据为 ', `${photoBase64.value.length} characters`);
  }

  function reTakePictures(): void {
    log.info('重拍');
    photoBase64.value = '';
  }

  // Only `errNo` 0 together with `data` is a success. Everything else, including the timeout's own
  // answer without an `errNo`, shows the toast and allows another try.
  function hearAnswer(given: unknown): void {
    if (overlay.isOver) return;
    stopWaiting();
    isSending.value = false;
    const answer = withNumbers((given ?? {}) as UploadAnswer);
    log.debug('上传图片', answer);
    if (answer.errNo === 0 && answer.data) return finish(0, answer.data);
    emitEvent(ActionName.toast, { msg: '上传失败请重新' });
    log.error(`上传失败！ ${answer.errNo}_${answer.errStr}`);
  }

  function upload(): void {
    isSending.value = true;
    // The timeout takes the same way as a real answer, so `isSending` is reset in one place.
    stopWaiting = overlay.after(ANSWER_WITHIN_MS, () => hearAnswer({ errStr: 'no answer' }));
    log.info('上传图片');
    const request = { imgBaseString: photoBase64.value, useSupportEmitOnCbk: true };
    pageApi.invokeEmitOn.emit(ActionName.uploadPhotoToCDN, request, hearAnswer);
  }

  useEvent<{ actionName?: string; data?: unknown } | undefined>('OnReturnData', (message) => {
    // The event also carries the answers to other actions.
    if (message?.actionName !== ActionName.uploadPhotoToCDN) return;
    log.info('[uploadPhotoToCDNCallback] 兼容老版本监听回调');
    hearAnswer(message.data);
  });
  onScopeDispose(classroomBus.$on(ClassroomBusKey.ON_CLOSE_CAMERAUPLOAD, close));

  onMounted(async () => {
    log.info('[拍照组件]: 加载中');
    try {
      animations.start(loading.value!, cameraLoading());
      const isOpen = await open();
      // The animation goes away whether or not the camera has opened.
      animations.destroy();
      // `open` also returns false when the overlay was closed meanwhile, and then there is nothing
      // left to report.
      if (isOpen || overlay.isOver) return;
      emitEvent(ActionName.toast, { msg: '未检测到摄像头，打开摄像头，再试一次吧~' });
      finish(-1);
    } catch (error) {
      log.error('error', error);
      close();
    }
  });

  return { isCameraStreamComing, photoBase64, isSending, takePictures, reTakePictures, upload, close };
}
