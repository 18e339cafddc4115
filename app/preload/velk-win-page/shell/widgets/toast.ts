import { h, shallowReactive } from 'vue';
import { mountAtEnd } from './mount';
import ToastMessage from './ToastMessage.vue';

export interface Toast {
  msg: string;
  /** "loading" puts a spinner in front of the text. */
  icon: string;
  duration: number;
}

let shown: { toast: Toast; remove: () => void; timer?: number } | undefined;

/** Shows a toast. If there already is one, it takes the new text, and its time begins again. */
export function $toast({ msg = '', icon = '', duration = 3000 }: Partial<Toast> = {}): Toast {
  if (!shown) {
    const toast = shallowReactive({ msg, icon, duration });
    shown = { toast, remove: mountAtEnd(() => h(ToastMessage, { msg: toast.msg, isLoading: icon === 'loading' })) };
  }
  const { toast, remove, timer } = shown;
  toast.msg = msg;
  clearTimeout(timer);
  shown.timer = window.setTimeout(() => {
    shown = undefined;
    remove();
  }, toast.duration);
  return toast;
}
