// The window has one mask for all pages, and pages go on loading while they are kept out of sight.
import { onActivated, onDeactivated, onScopeDispose } from 'vue';

/** The pages in sight that are loading. */
const waiting = new Set<symbol>();

/** Gives the switch of `window._loading` for one page: the mask leaves with the page, and is back with it. */
export function usePageMask(): (isLoading: boolean) => void {
  const page = Symbol();
  let isShown = true;
  let isWanted = false;

  function setLoading(isLoading: boolean): void {
    isWanted = isLoading;
    if (!isShown) return;
    if (isLoading) waiting.add(page);
    else waiting.delete(page);
    window._loading = waiting.size > 0;
  }

  function leave(): void {
    isShown = false;
    // The next page may have been set up already.
    if (waiting.delete(page)) window._loading = waiting.size > 0;
  }

  onActivated(() => {
    isShown = true;
    if (isWanted) setLoading(true);
  });
  onDeactivated(leave);
  onScopeDispose(leave);
  return setLoading;
}
