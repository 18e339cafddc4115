// Skins are downloaded and this page has the page API, so the light player is used: it runs no scripts in animations.
import lottie, { type AnimationItem } from 'lottie-web/build/player/lottie_light';
import { onScopeDispose } from 'vue';
import { pageLog } from '@kit/classroom/log';

export function loadVectorAnimation(
  container: Element,
  animationData: object,
  loop = true,
  speed = 0.5,
  autoplay = true,
): AnimationItem {
  // The player accepts any object, but would show nothing.
  if (!('layers' in animationData)) throw new Error('not an animation');
  lottie.setQuality('low');
  const animation = lottie.loadAnimation({ container, renderer: 'svg', loop, autoplay, animationData });
  animation.setSubframe(false);
  animation.setSpeed(speed);
  return animation;
}

interface Asset {
  u?: string;
  p?: string;
  /** `p` is the whole address. */
  e?: number;
  /** Set if this is no picture but, for example, a sound. */
  t?: unknown;
}

/** Fails if a picture of the animation cannot be shown. The player would draw the sign for a broken picture. */
export async function loadPictures({ assets = [] }: { assets?: Asset[] }): Promise<void> {
  const pictures = assets.filter(({ p, t }) => p && !t);
  await Promise.all(pictures.map(({ u = '', p, e }) => Object.assign(new Image(), { src: e ? p : u + p }).decode()));
}

/** Animations that end with the calling component at the latest. `failure` is logged if one cannot be ended. */
export function useAnimations(failure: string) {
  const running: AnimationItem[] = [];

  function start(...args: Parameters<typeof loadVectorAnimation>): AnimationItem {
    running.push(loadVectorAnimation(...args));
    return running.at(-1)!;
  }

  function destroy(): void {
    for (const animation of running.splice(0)) {
      try {
        animation.destroy();
      } catch (error) {
        pageLog.error(failure, error);
      }
    }
  }

  onScopeDispose(destroy);
  return { start, destroy };
}
