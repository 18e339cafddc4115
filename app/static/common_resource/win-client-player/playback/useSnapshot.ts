// Saves the present picture, and offers to open it.
import { useTimer } from '@kit/scope';
import { newPicture } from '@kit/widgets/shotScreen/shotScreen';
import { ref } from 'vue';
import type { Told } from '../recordPlayer/messages';
import type { RecordPlayer } from '../recordPlayer/RecordPlayer';

const WAIT_MS = 300;
const TIP_MS = 4000;

export function useSnapshot(player: RecordPlayer, leaveFullScreen: () => void) {
  const isScreenCapture = ref(false);
  const waiting = useTimer();
  const hiding = useTimer();
  let imgSavePath = '';

  function hide(): void {
    isScreenCapture.value = false;
  }

  return {
    isScreenCapture,
    shotScreen(): void {
      hiding.stop();
      waiting.start(() => {
        imgSavePath = newPicture() ?? '';
        if (imgSavePath) player.snipping(imgSavePath);
        else hide();
      }, WAIT_MS);
    },
    /** The player has written it, or could not. */
    getPicData: ({ code }: Told): void => {
      isScreenCapture.value = !code;
      hiding.start(hide, TIP_MS);
    },
    showScreenShot(): void {
      leaveFullScreen();
      hide();
      player.showScreenShot(imgSavePath);
    },
  };
}

export type Snapshot = ReturnType<typeof useSnapshot>;
