/*
 * Gives the page a global `runToast`, which sets the loading state, fills in the message and
 * reveals the body.
 */
import { showMarkup } from '@kit/markup';
import type { ToastRequest } from '@/enum/clientUI';

function runToast({ msg, loading }: ToastRequest): void {
  document.body.classList.toggle('loading', Boolean(loading));
  showMarkup(document.querySelector<HTMLElement>('.message')!, msg ?? '');
  document.body.hidden = false;
}

Object.assign(window, { runToast });
