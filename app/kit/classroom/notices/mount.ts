import { createApp, type VNode } from 'vue';
import type { Notice } from './types';

/** Puts something at the end of an element, outside the page's own application. */
export function mountNotice(parent: Element, draw: (close: () => void) => VNode): Notice {
  const holder = parent.appendChild(document.createElement('div'));
  holder.style.display = 'contents';
  const app = createApp(() => draw(close));
  // An error in a notice counts as an uncaught error of the page.
  app.config.errorHandler = (error) => reportError(error);
  function close(): void {
    if (!holder.parentNode) return;
    app.unmount();
    holder.remove();
  }
  app.mount(holder);
  return { close };
}
