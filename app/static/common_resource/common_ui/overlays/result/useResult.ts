import { nextTick, onMounted, type Ref, ref, shallowRef } from 'vue';
import { pageApi } from '@kit/classroom/pageApi';
import { ResourceType } from '@kit/overlays/names';
import right from '../../sounds/right.mp3';
import wrong from '../../sounds/wrong.mp3';
import { type HandlerClose, useOverlay } from '../useOverlay';
import { loadPictures, useAnimations } from '../vectorAnimation';
import { type AnswerData, log, type Result, resultOf } from './result';

const sounds = { right, wrong };

/** How long a skin may take to load. Until the animation starts, the class is dark and nothing can be clicked. */
const SKIN_WITHIN_MS = 2000;
const REPORT_AFTER_MS = 300;

export function useResult(
  data: AnswerData,
  handlerClose: HandlerClose | undefined,
  box: Readonly<Ref<Element | null>>,
) {
  const overlay = useOverlay('ResultFeedback', data.componentName, handlerClose);
  const animations = useAnimations('[common-ui] [ResultFeedback] 反馈销毁失败');
  const isShowResult = ref(true);
  /** Set when the animation starts. */
  const shown = shallowRef<Result>();
  const closeTimer = ref(3);
  let cancelTick = (): void => {};

  function close(): void {
    cancelTick();
    isShowResult.value = false;
    animations.destroy();
    overlay.after(REPORT_AFTER_MS, overlay.close);
  }

  function countDown(): void {
    cancelTick = overlay.after(1000, () => (--closeTimer.value > 0 ? countDown() : close()));
  }

  async function loadSkinLoop(name: string): Promise<object | undefined> {
    const request = { name, primaryKey: data.primarySkinKey, type: ResourceType.skinInClass };
    const loop = (await pageApi.invokeMethod.getFeedbackData(request)) as object | undefined;
    if (loop) await loadPictures(loop);
    return loop;
  }

  async function startSkinLoop(name: string): Promise<boolean> {
    try {
      const loop = await Promise.race([loadSkinLoop(name), overlay.wait(SKIN_WITHIN_MS)]);
      return Boolean(loop && !overlay.isOver && animations.start(box.value!, loop));
    } catch (error) {
      log.debug(error);
      return false;
    }
  }

  async function show(): Promise<void> {
    const result = resultOf(data);
    log.info('created', data);
    // The scale box draws its content only after it has measured itself.
    await nextTick();
    if (result.skinFile === undefined || !(await startSkinLoop(result.skinFile))) {
      log.info('skin use local');
      const { resultLoops } = await import('../../art/results');
      if (overlay.isOver) return;
      animations.start(box.value!, resultLoops[result.loop]());
    }
    shown.value = result;
    countDown();
    new Audio(sounds[result.sound]).play().catch((error: unknown) => log.error('播放音频失败', error));
  }

  onMounted(() =>
    show().catch((error: unknown) => {
      log.error('加载反馈动画失败，无反馈动画 ', error);
      isShowResult.value = false;
      overlay.close();
    }),
  );

  return { isShowResult, shown, closeTimer, close };
}
