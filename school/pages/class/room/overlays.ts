// Opens the overlays, and does for them what only the page of a class can do.
import type { Ref } from 'vue';
import { emitEvent, onEvent } from '@kit/classroom/pageApi';
import { classroomBus, syncStoreAction } from '@kit/classroom/sync';
import { classBeforeDestroy } from '@kit/classroom/teardown';
import { commonUIFacade as overlays, type DialogOptions, type ToastOptions } from '@kit/overlays/facade';
import { ActionName } from '@kit/overlays/names';
import type { OverlayReport } from '@kit/overlays/types';
import { type Answered, type Entry, type Signal, Signals, Told } from '../wire';
import { askSchool } from './door';

const [RIGHT, WRONG] = [0, 4];
const THUMB_UP = 0;

interface Photo {
  imgBaseString: string;
  __callback__: (answer: object) => void;
}

async function handIn({ imgBaseString }: Photo): Promise<object> {
  const file = await (await fetch(imgBaseString)).blob();
  const { width, height } = await createImageBitmap(file);
  const form = new FormData();
  form.append('photo', file, 'photo.jpg');
  return { errNo: 0, data: { ...(await askSchool<object>('/api/class/photo', form)), width, height } };
}

/**
 * Returns the handlers of the signals for overlays. `goOn` is called when the pupil has finished a question or a photo.
 */
export function hostOverlays(entry: Readonly<Ref<Entry | undefined>>, goOn: () => void) {
  let hasBoard = false;

  overlays.createCommonUiBv();
  onEvent<ToastOptions>(ActionName.toast, (options) => overlays.toast(options));
  onEvent<DialogOptions>(ActionName.dialog, (options) => void overlays.dialog(options));
  onEvent<Photo>(ActionName.uploadPhotoToCDN, (photo) => {
    const refused = ({ message }: Error) => ({ errNo: 1, errStr: message });
    void handIn(photo).catch(refused).then(photo.__callback__);
  });
  onEvent<Answered>(Told.answered, (answer) => {
    const result =
      answer.selfAnswer === answer.rightAnswer
        ? { type: RIGHT, tipsContent: '答对啦，真厉害！', creditClerk: '+5', energyClerk: '+10' }
        : { type: WRONG, tipsContent: `再想一想，答案是 ${answer.rightAnswer}`, energyClerk: '+2' };
    const isPlayBack = entry.value?.kind === 'recorded';
    void overlays.resultFeedback({ ...answer, ...result, isPlayBack, resultFeedbackFinish: goOn });
  });
  onEvent<OverlayReport | undefined>('onCloseClick', (report) => {
    if (report?.type === 'CameraUpload') goOn();
    if (report?.type === 'EnergyShow') hasBoard = false;
  });
  // The help centre has ended a question by force.
  classroomBus.$on('InteractTriggerClose', goOn);
  classBeforeDestroy.add({ name: 'close the overlays', type: 'end', fn: () => emitEvent('closeAllUiBv') });

  return {
    [Signals.praise]({ text: content }) {
      void overlays.singlePraise({ studentName: entry.value?.pupil, data: { type: THUMB_UP, content } });
    },
    [Signals.energy]({ groupInfo, isFinish }) {
      const energy = { groupId: entry.value?.groupId, data: { groupInfo, isFinish } };
      // A board that is still loading misses updates of the store. It must not miss the end of the round.
      if (hasBoard && !isFinish) syncStoreAction('setEnergyData', energy);
      else void overlays.energyShow(energy);
      hasBoard = true;
    },
    [Signals.photo]({ text: tips }) {
      void overlays.cameraUpload({ tips }, (result) => result?.status === 0 && overlays.toast('照片已经交给老师啦'));
    },
    [Signals.photoClosed]: () => classroomBus.$emit('ON_CLOSE_CAMERAUPLOAD'),
  } satisfies Record<number, (data: Signal['data']) => void>;
}
