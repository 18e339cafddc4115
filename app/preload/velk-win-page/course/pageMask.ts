// The window has one loading mask for all pages, and hidden pages may still be loading.
import { onActivated, onDeactivated, onScopeDispose } from 'vue';

/** The visible pages that are loading. */
const waiting = new Set<symbol>();

/** Turns the mask off, unless a visible page is still loading. */
const endMask = (): void => void (window._loading = waiting.size > 0);

/** Returns a function with which one page turns the mask on and off. The mask only shows while that page is visible. */
export function usePageMask(): (isLoading: boolean) => void {
  const page = Symbol();
  let isShown = true;
  let isWanted = false;

  function setLoading(isLoading: boolean): void {
    isWanted = isLoading;
    if (!isShown) return;
    if (isLoading) waiting.add(page);
    else waiting.delete(page);
    endMask();
  }

  function leave(): void {
    isShown = false;
    // The next page may already have turned the mask on, so it is changed only if this page was loading.
    if (waiting.delete(page)) endMask();
  }

  onActivated(() => {
    isShown = true;
    if (isWanted) setLoading(true);
  });
  onDeactivated(leave);
  onScopeDispose(leave);
  return setLoading;
}
