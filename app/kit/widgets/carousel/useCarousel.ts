/*
 * Keeps one number, the index of the first card in view, and computes the pages, the button states
 * and the pixel widths from it. `next`, `previous` and `goTo` change only that index. `count` and
 * `size` are functions, so the computed values follow any reactive source they read, and the
 * caller may set `cardWidth` once the real width is known.
 */
import { computed, ref } from 'vue';

const GAP = 20;

/** Which courses are in view, and how far the strip has moved. */
export function useCarousel(count: () => number, size: () => number) {
  const index = ref(0);
  const cardWidth = ref(340);
  const pages = computed(() => Math.ceil(count() / size()));
  const page = computed(() => Math.floor(index.value / size()));
  const across = (cards: number): number => cardWidth.value * cards + Math.max(cards - 1, 0) * GAP;

  return {
    cardWidth,
    pages,
    page,
    hasPrevious: computed(() => index.value !== 0),
    hasNext: computed(() => page.value + 1 !== pages.value),
    width: computed(() => across(size())),
    stripWidth: computed(() => across(count())),
    shift: computed(() => -index.value * (cardWidth.value + GAP)),
    // With five cards, two at a time, the index goes 0, 2, 4 and stays there, since 4 < 5 - 2 is
    // false. The last page may therefore be partly empty.
    next: (): void => void (index.value < count() - size() && (index.value += size())),
    previous: (): void => void (index.value > 0 && (index.value -= size())),
    goTo: (target: number): void => void (index.value = target * size()),
  };
}
