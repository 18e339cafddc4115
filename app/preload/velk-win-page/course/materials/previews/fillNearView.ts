/** How far above and below the visible part pages are drawn, relative to its height. */
const NEARBY = '200%';

/**
 * Draws the pages near the visible part, and empties them when they are far from it again: all pages of a long document
 * would take minutes and gigabytes. A page that cannot be drawn shows a message.
 */
export function fillNearView(
  pages: readonly HTMLElement[],
  root: Element | null,
  draw: (page: HTMLElement, stop: AbortSignal) => Promise<void>,
  signal: AbortSignal,
): void {
  const waiting = new Set<HTMLElement>();
  let current: { page: HTMLElement; stop: AbortController } | undefined;

  /** The distance from the middle of the view. The pages that the pupil is looking at are drawn first. */
  function distance(page: HTMLElement): number {
    const { top, bottom } = page.getBoundingClientRect();
    return Math.abs(top + bottom - innerHeight);
  }

  async function work(): Promise<void> {
    if (current) return;
    while (waiting.size > 0 && !signal.aborted) {
      const [page] = [...waiting].sort((one, other) => distance(one) - distance(other));
      waiting.delete(page);
      const { stop } = (current = { page, stop: new AbortController() });
      try {
        await draw(page, stop.signal);
      } catch (error) {
        if (signal.aborted || stop.signal.aborted) continue;
        console.error('a page could not be drawn', error);
        page.textContent = '这一页打不开，可能已损坏';
      }
      if (stop.signal.aborted) page.replaceChildren();
    }
    current = undefined;
  }

  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const page = target as HTMLElement;
        if (!isIntersecting) {
          waiting.delete(page);
          page.replaceChildren();
          if (page === current?.page) current.stop.abort();
        } else if (!page.hasChildNodes()) waiting.add(page);
      }
      void work();
    },
    { root, rootMargin: `${NEARBY} 0px` },
  );
  for (const page of pages) observer.observe(page);
  signal.addEventListener('abort', () => observer.disconnect());
}
