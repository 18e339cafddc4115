/*
 * Runs a full-screen effect from a table that pairs each animation with its sound. The sound
 * starts loading during setup and the drawing code after mounting, so neither waits for the other.
 * The end of the animation closes the overlay, and so does an error while it is being started.
 */
import { onMounted, type Ref } from 'vue';
import { taggedLog } from '@kit/classroom/log';
import { type Sound, SoundPlayer } from '@kit/classroom/SoundPlayer';
import bigSkillSound from '../../sounds/bigSkill.mp3';
import knockSound from '../../sounds/knock.mp3';
import { type HandlerClose, useOverlay } from '../useOverlay';
import { useAnimations } from '../vectorAnimation';

/**
 * `soundAfterMs` has to fit the frames in `art/effects.ts`: 1200 ms at 25 frames per second is
 * frame 30, the first knock.
 */
const effects = {
  BigSkill: { art: 'bigSkill', sound: bigSkillSound, soundAfterMs: 550, title: '放大招', failure: '大招数据失败 ' },
  Knockblackboard: {
    art: 'knockBlackboard',
    sound: knockSound,
    soundAfterMs: 1200,
    title: '敲黑板',
    failure: '敲黑板数据失败 ',
  },
} as const;

export interface EffectProps {
  option?: { componentName?: string };
  handlerClose?: HandlerClose;
}

/** Plays the effect once in the container, with its sound, and closes. */
export function useEffect(
  kind: keyof typeof effects,
  props: EffectProps,
  container: Readonly<Ref<Element | null>>,
): void {
  const effect = effects[kind];
  const log = taggedLog(`[${kind}]:`);
  const overlay = useOverlay(kind, props.option?.componentName, props.handlerClose);
  const animations = useAnimations(`[${kind}]:  销毁u失败`);
  log.info(effect.title, '开始准备接受信令 36110 数据');

  // If the sound has not loaded in time, the effect plays without it.
  let sound: Sound | undefined;
  // A failed load is only logged and leaves `sound` undefined.
  SoundPlayer.getBuffer(effect.sound).then((loaded) => (sound = loaded), log.debug);

  onMounted(async () => {
    try {
      const art = await import('../../art/effects');
      // The overlay may have been closed while the import was running.
      if (overlay.isOver) return;
      log.debug('lottie加载完成:');
      animations.start(container.value!, art[effect.art](), false, 1).addEventListener('complete', overlay.close);
      overlay.after(effect.soundAfterMs, () => SoundPlayer.play(sound));
    } catch (error) {
      log.error(effect.failure, error);
      overlay.close();
    }
  });
}
