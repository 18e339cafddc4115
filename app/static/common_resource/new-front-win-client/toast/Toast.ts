import { createApp, h, ref } from 'vue';
import ToastView from './ToastView.vue';

export interface ToastProperties {
  msg?: string;
  /** "loading" puts a spinner before the message. */
  icon?: string;
  /** Milliseconds. */
  duration?: number;
}

/** Shows a short text in the middle of the page for a while. Meanwhile the page takes no clicks. */
export function Toast({ msg = '', icon = '', duration = 1500 }: ToastProperties = {}) {
  const visible = ref(false);
  const element = document.body.appendChild(document.createElement('div'));
  const app = createApp(() => h(ToastView, { msg, icon, visible: visible.value }));
  let timer: number | undefined;

  function remove(): void {
    clearTimeout(timer);
    if (!element.isConnected) return;
    app.unmount();
    element.remove();
  }

  function hide(): void {
    visible.value = false;
    remove();
  }

  function show(): void {
    visible.value = true;
    clearTimeout(timer);
    timer = window.setTimeout(hide, duration);
  }

  show();
  app.mount(element);
  return { show, hide, remove };
}
