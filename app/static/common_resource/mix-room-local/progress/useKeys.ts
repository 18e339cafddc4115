import { useListener } from '@kit/scope';
import { throttle } from '@kit/throttle';
import { log } from './log';
import type { Direction, Seeking } from './useSeeking';

const arrows: Partial<Record<string, Direction>> = { ArrowLeft: -1, ArrowRight: 1 };

interface KeyActions {
  /** While it returns true, keys start nothing new. */
  isBusy: () => boolean;
  togglePlay: () => void;
  leaveFullScreen: () => void;
  showBar: () => void;
}

export function useKeys(seeking: Seeking, { isBusy, togglePlay, leaveFullScreen, showBar }: KeyActions): void {
  const space = throttle(togglePlay, (waitMs) => log.info(`${waitMs / 1000}秒内不能连续切换播放/暂停`), 500);

  useListener(document, 'keydown', ({ key }) => {
    const direction = arrows[key];
    if (direction && !isBusy()) seeking.arrowDown(direction);
  });

  useListener(document, 'keyup', ({ key, target }) => {
    if (arrows[key]) return seeking.arrowUp();
    // On a focused button, the space key presses that button.
    const isSpace = key === ' ' && !(target instanceof HTMLButtonElement);
    if (isBusy() || !(isSpace || key === 'Escape')) return;
    if (isSpace) space();
    else leaveFullScreen();
    showBar();
  });

  // If the key is released in another window, this page gets no event.
  useListener(window, 'blur', seeking.arrowUp);
}
