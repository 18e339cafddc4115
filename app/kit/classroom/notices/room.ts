// Dialog and toast for a page that shows them itself, without an overlay view.
import { h, withDirectives } from 'vue';
import { vModal } from '@kit/modal';
import DialogBox from './DialogBox.vue';
import { mountNotice } from './mount';
import ToastBox from './ToastBox.vue';
import type { ButtonName, DialogButton, DialogRequest, Notice, ToastRequest } from './types';

export function pressButton(button: DialogButton | undefined, close: () => void): void {
  if (typeof button?.onClick === 'function') button.onClick(close);
  else close();
}

/**
 * Unlike the dialog of an overlay view, this one shows its message as plain text and has no picture. Escape closes it
 * without an answer.
 */
export function openRoomDialog(request: DialogRequest): Notice {
  return mountNotice(document.body, (close) => {
    const box = h(DialogBox, { request, onPress: (name: ButtonName) => pressButton(request[name], close) });
    return withDirectives(box, [[vModal, close]]);
  });
}

/** `onGone` runs when the toast has faded out. */
export function showRoomToast(given: string | ToastRequest, onGone?: () => void): Notice {
  const request = typeof given === 'string' ? { msg: given } : given;
  return mountNotice(request.el instanceof Element ? request.el : document.body, (close) =>
    h(ToastBox, {
      request,
      onGone() {
        close();
        onGone?.();
      },
    }),
  );
}
