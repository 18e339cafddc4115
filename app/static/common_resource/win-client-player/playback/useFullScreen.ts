import { useListener } from '@kit/scope';
import { ref } from 'vue';

/**
 * The client listens to the page's button too, and its request comes first: then the whole page is in full screen, and
 * the page's own request is refused. Either way the page goes by its class.
 */
export function useFullScreen(onChange: () => void) {
  const isFullScreen = ref(false);

  useListener(document, 'fullscreenchange', () => {
    isFullScreen.value = document.fullscreenElement !== null;
    document.documentElement.classList.toggle('in-full-screen', isFullScreen.value);
    onChange();
  });

  const leave = (): Promise<void> => (document.fullscreenElement ? document.exitFullscreen() : Promise.resolve());
  const enter = (): Promise<void> | undefined => document.querySelector('.vod-player-area')?.requestFullscreen();

  return {
    isFullScreen,
    leave: (): void => void leave().catch(() => undefined),
    toggle: (): void => void (document.fullscreenElement ? leave() : enter())?.catch(() => undefined),
  };
}

export type FullScreen = ReturnType<typeof useFullScreen>;
