/** A name that has no room (`one-line`, `two-lines`) shows whole while the pointer rests on it, and only then. */
export function showCutTexts(): void {
  document.addEventListener('mouseover', ({ target }) => {
    const text = target instanceof Element && target.closest<HTMLElement>('.one-line, .two-lines');
    if (!text) return;
    const { clientWidth, clientHeight, scrollWidth, scrollHeight } = text;
    // A line is as high as its largest letters ask for, and some of these reach out of it.
    const hasMoreLines = text.matches('.two-lines') && scrollHeight > clientHeight * 1.2;
    if (scrollWidth > clientWidth || hasMoreLines) text.title = text.ariaLabel ?? text.innerText.trim();
    else text.removeAttribute('title');
  });
}
