// Sets a mark: asks the school whether it is allowed, uploads a picture, and offers a label before the mark is sent.
import { shallowRef } from 'vue';
import { getUrlParam } from '@kit/query';
import { useTimer } from '@kit/scope';
import { api } from '../base/api';
import { hostPage } from '../base/hostPage';
import { KCefClient } from '../base/guard';
import { send as sendBeacon } from '../base/log';
import { PlayerDialog } from '../dialog';
import { type Capture, capture, type CaptureSource, upload } from './capture';
import type { LabelNumber, Mark, UploadedPicture } from './marks';

const LOCK_MS = 5000;
const LABEL_WITHIN_MS = 5000;

const TOO_OFTEN = '过度频繁标记不利于复习哦';
const TOO_MANY = '为提高复习效率，每章节课程标记上限为20次哦';

export interface MarkRequest {
  source: CaptureSource;
  selector: string;
}

/** A mark that is not sent yet. */
interface Draft extends Capture {
  pictures: UploadedPicture;
  titletype: LabelNumber;
}

const places: Partial<Record<number, string>> = {
  1: '#leftContainer .left-area .user-area',
  2: '#js-player .video-area',
};

/** Marks can be set from the start of the lesson on. */
let isOpen = !(Number(hostPage.timeToLessonStart) > 0);
if (!isOpen) setTimeout(() => (isOpen = true), hostPage.timeToLessonStart! * 1000);

export function useAddMark(isLink: () => boolean, toast: (content: string) => void) {
  const lessonId = getUrlParam('lessonId') ?? '';
  const draft = shallowRef<Draft>();
  const labelling = useTimer();
  const locking = useTimer();
  /** The picture paths of marks that are being sent. */
  const sending = new Set<string>();
  let isLocked = false;
  let last: MarkRequest | undefined;

  const common = { container: places[hostPage.PLAYER_TYPE ?? 0], zIndex: 4001 };
  const known = (dialog: () => PlayerDialog) => [{ text: '知道了', fn: () => dialog().hide() }];
  const firstMark: PlayerDialog = new PlayerDialog({
    ...{ ...common, type: 1, mainContent: '标记成功', onBtn: known(() => firstMark) },
    subContent: '可在【回放】或【我的标记】中查看标记处回放 视频，高效复习哦',
  });
  const notNow: PlayerDialog = new PlayerDialog({
    ...{ ...common, type: 2, mainContent: '老师授课状态下才能标记哦', onBtn: known(() => notNow) },
  });
  const failure: PlayerDialog = new PlayerDialog({
    ...{ ...common, type: 2, mainContent: '标记失败', subContent: '点击重试，可继续标记该处重点' },
    onBtn: [
      { text: '取消', fn: () => failure.hide() },
      {
        text: '重试',
        fn() {
          // The failed mark must not make the next one wait.
          isLocked = false;
          if (last) void start(last);
          failure.hide();
        },
      },
    ],
  });

  /** Returns whether the pupil may set a mark now. If so, the next mark has to wait a while. */
  async function claim(): Promise<boolean> {
    const params = { lessonId };
    const asked = api<{ isSignCountLimited?: boolean }>({ method: 'post', url: 'videoSignStatus', params });
    const answer = await asked.catch(() => undefined);
    if (!answer) return false;
    const { errNo, data } = answer.data;
    const isFree = errNo === 0 && data && !data.isSignCountLimited;
    if (!isFree || isLocked) {
      toast(isFree ? TOO_OFTEN : TOO_MANY);
      return false;
    }
    isLocked = true;
    locking.start(() => (isLocked = false), LOCK_MS);
    return true;
  }

  async function start(request: MarkRequest): Promise<void> {
    if (!isOpen) return notNow.show();
    last = request;
    if (!(await claim())) return;
    const { source, selector } = request;
    let taken: Capture | undefined;
    try {
      taken = await capture(source, hostPage.lessonStartTime ?? 0, isLink() ? selector : undefined);
      const pictures = await upload(taken.path);
      // If the last mark still waits for a label, it is sent without one.
      if (draft.value) void send(draft.value);
      const fresh = (draft.value = { ...taken, pictures, titletype: 0 });
      labelling.start(() => void (draft.value === fresh && send(fresh)), LABEL_WITHIN_MS);
    } catch (error) {
      console.warn('the mark has no picture', error);
      if (taken) KCefClient.invokeMethod('DeletePic', taken.path);
      failure.show();
    }
  }

  /** Sets the label, or removes it if it was chosen already, and sends the mark at once. */
  function choose(label: LabelNumber): void {
    if (!draft.value) return;
    const titletype = draft.value.titletype === label ? 0 : label;
    draft.value = { ...draft.value, titletype };
    void send(draft.value);
  }

  function remove({ path }: Draft): void {
    KCefClient.invokeMethod('DeletePic', path);
    if (draft.value?.path !== path) return;
    draft.value = undefined;
    labelling.stop();
  }

  async function send(one: Draft): Promise<void> {
    const { titletype, pictures, signtime } = one;
    const mark: Mark = { titletype, title: '复习', pictures, signtime, signtype: 0 };
    const params = { lessonId, videoSign: JSON.stringify([mark]) };
    const sent = api<{ isFirstAdd?: boolean }>({ method: 'post', url: 'addVideoSign', params });
    sending.add(one.path);
    const answer = await sent.catch(() => undefined);
    sending.delete(one.path);
    // The panel stays: the pupil can choose a label again, or close it.
    if (!answer && draft.value?.path === one.path) return;
    remove(one);
    if (!answer) return failure.show();
    if (answer.data.errNo !== 0) return failure.show();
    const beacon = { type: 'click', lessonId };
    sendBeacon({ name: 'TOVREL_REPLAY_MARK_CLICKED', ...beacon });
    if (titletype) sendBeacon({ name: 'TOVREL_REPLAY_MARK_LABEL_CLICKED', ...beacon, value: titletype });
    if (answer.data.data?.isFirstAdd) firstMark.show();
    else toast('标记成功');
  }

  /** Closes the panel and sends the mark as it is. */
  function close(): void {
    const closed = draft.value;
    draft.value = undefined;
    labelling.stop();
    if (closed && !sending.has(closed.path)) void send(closed);
  }

  return { draft, start, choose, close };
}
