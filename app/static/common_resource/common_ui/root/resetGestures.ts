import { taggedLog } from '@kit/classroom/log';

const log = taggedLog('[common-ui]');

const PLUS_KEY = 187;
const CORNER_PX = 5;
const CORNER_CLICKS = 12;

/** Two gestures that reset a shared view that is stuck, for whoever helps the pupil. */
export function registerResetGestures(reset: () => void): void {
  log.info('register onKeyCode 快捷键销毁');
  addEventListener('keydown', ({ ctrlKey, shiftKey, altKey, keyCode }) => {
    if (!(ctrlKey && shiftKey && altKey && keyCode === PLUS_KEY)) return;
    log.info('快捷键销毁');
    reset();
  });
  let clicks = 0;
  addEventListener('click', ({ screenX, screenY }) => {
    if (screenX > CORNER_PX || screenY > CORNER_PX || ++clicks < CORNER_CLICKS) return;
    log.info('点击 12次 销毁');
    clicks = 0;
    reset();
  });
}
