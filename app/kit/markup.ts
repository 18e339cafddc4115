import DOMPurify from 'dompurify';

/** Keeps formatting. Removes whatever runs code, asks for input, restyles the page or leads away from it. */
export function showMarkup(element: Element, markup: string): void {
  element.innerHTML = DOMPurify.sanitize(String(markup), {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['form', 'input', 'button', 'select', 'textarea', 'style', 'dialog'],
    FORBID_ATTR: ['href', 'id', 'class'],
  });
}

/** The same in a component's template: `v-markup="text"`. */
export const vMarkup = {
  beforeMount: (element: Element, { value }: { value: string }) => showMarkup(element, value),
  updated(element: Element, { value, oldValue }: { value: string; oldValue: string | null }) {
    if (value !== oldValue) showMarkup(element, value);
  },
};
