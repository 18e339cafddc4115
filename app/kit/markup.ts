import DOMPurify from 'dompurify';

/** Formatting stays. What runs, asks for input, restyles the page or leads away from it goes. */
export function showMarkup(element: Element, markup: string): void {
  element.innerHTML = DOMPurify.sanitize(String(markup), {
    USE_PROFILES: { html: true },
    FORBID_TAGS: ['form', 'input', 'button', 'select', 'textarea', 'style', 'dialog'],
    FORBID_ATTR: ['href', 'id', 'class'],
  });
}
