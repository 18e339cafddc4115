import { useListener } from '@kit/scope';
import { throttle } from '@kit/throttle';
import { log } from './log';
import type { Direction, Seeking } from './useSeeking';

const arrows: Partial<Record<string, Direction>> = { ArrowLeft: -1, ArrowRight: 1 };

interface KeyActions {
  /** No key begins anything then. */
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
    // Space on a button presses that.
    const isSpace = key === ' ' && !(target instanceof HTMLButtonElement);
    if (isBusy() || !(isSpace || key === 'Escape')) return;
    if (isSpace) space();
    else leaveFullScreen();
    showBar();
  });

  // A key that goes up in another window is never heard of.
  useListener(window, 'blur', seeking.arrowUp);
}
