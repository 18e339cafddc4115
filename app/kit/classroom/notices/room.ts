// Dialog and toast of a page that shows them by itself and for itself.
import { h } from 'vue';
import DialogBox from './DialogBox.vue';
import { mountNotice } from './mount';
import ToastBox from './ToastBox.vue';
import type { ButtonName, DialogButton, DialogRequest, Notice, ToastRequest } from './types';

export function pressButton(button: DialogButton | undefined, close: () => void): void {
  if (typeof button?.onClick === 'function') button.onClick(close);
  else close();
}

/** Its message is plain text, and it has no form with a picture. */
export function openRoomDialog(request: DialogRequest): Notice {
  return mountNotice(document.body, (close) =>
    h(DialogBox, { request, onPress: (name: ButtonName) => pressButton(request[name], close) }),
  );
}

/** `onGone` runs when it has faded out by itself. */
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
