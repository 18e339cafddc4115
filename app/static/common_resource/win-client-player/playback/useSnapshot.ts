// Saves the current frame as a picture and offers to open it.
import { useTimer } from '@kit/scope';
import { newPicture } from '@kit/widgets/shotScreen/shotScreen';
import { ref } from 'vue';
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

  async function take(): Promise<void> {
    const path = newPicture();
    if (!path) return hide();
    // The tip may show only after the picture has been written.
    const isWritten = await player.snipping(path).then(
      () => true,
      () => false,
    );
    if (isWritten) imgSavePath = path;
    isScreenCapture.value = isWritten;
    hiding.start(hide, TIP_MS);
  }

  return {
    isScreenCapture,
    shotScreen(): void {
      hiding.start(hide, WAIT_MS + TIP_MS);
      waiting.start(() => void take(), WAIT_MS);
    },
    showScreenShot(): void {
      leaveFullScreen();
      hide();
      player.showScreenShot(imgSavePath);
    },
  };
}
