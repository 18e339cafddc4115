import DOMPurify from 'dompurify';

/**
 * Keeps formatting. Removes whatever runs code, asks for input, restyles the page or leads away from it. The element has
 * to be a block, or an item of a flex box or grid: then nothing in it can cover the page around it.
 */
export function showMarkup(element: HTMLElement, markup: string): void {
  element.style.contain = 'paint';
  element.innerHTML = DOMPurify.sanitize(String(markup), {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['form', 'input', 'button', 'select', 'textarea', 'style', 'dialog'],
    FORBID_ATTR: ['href', 'id', 'class'],
  });
}

/** The same in a component's template: `v-markup="text"`. */
export const vMarkup = {
  beforeMount: (element: HTMLElement, { value }: { value: string }) => showMarkup(element, value),
  updated(element: HTMLElement, { value, oldValue }: { value: string; oldValue: string | null }) {
    if (value !== oldValue) showMarkup(element, value);
  },
};
