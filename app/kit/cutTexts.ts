/** Texts of the classes `one-line` and `two-lines` get a tooltip with the whole text while they are cut off. */
export function showCutTexts(): void {
  document.addEventListener('mouseover', ({ target }) => {
    const text = target instanceof Element && target.closest<HTMLElement>('.one-line, .two-lines');
    if (!text) return;
    const { clientWidth, clientHeight, scrollWidth, scrollHeight } = text;
    // Some letters reach a little out of their line, so a slightly larger `scrollHeight` does not mean another line.
    const hasMoreLines = text.matches('.two-lines') && scrollHeight > clientHeight * 1.2;
    if (scrollWidth > clientWidth || hasMoreLines) text.title = text.ariaLabel ?? text.innerText.trim();
    else text.removeAttribute('title');
  });
}
