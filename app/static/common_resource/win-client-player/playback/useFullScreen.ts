import { useListener } from '@kit/scope';
import { ref } from 'vue';

/**
 * The whole page fills the screen, so that everything over the player stays visible, above all the warm tint. The
 * client listens to the page's button too and asks for the same.
 */
export function useFullScreen(onChange: () => void) {
  const isFullScreen = ref(false);

  useListener(document, 'fullscreenchange', () => {
    isFullScreen.value = document.fullscreenElement !== null;
    document.documentElement.classList.toggle('in-full-screen', isFullScreen.value);
    onChange();
  });

  const leave = (): Promise<void> => (document.fullscreenElement ? document.exitFullscreen() : Promise.resolve());
  const enter = (): Promise<void> => document.documentElement.requestFullscreen();

  return {
    isFullScreen,
    leave: (): void => void leave().catch(() => undefined),
    toggle: (): void => void (document.fullscreenElement ? leave() : enter()).catch(() => undefined),
  };
}
