// A group's text stays visible above its questions, and slides away when the last of them is scrolled out.
import { ref } from 'vue';

export interface Range {
  top: number;
  bottom: number;
}

/** A shift that is larger than the height of any text. */
const AWAY = 180;

/** Which group's text is shown, -1 for none, and how far it has slid up. */
export function stickyPlace(ranges: readonly Range[], scrollTop: number, textHeight: number) {
  const index = ranges.findIndex(({ top, bottom }) => top < scrollTop && scrollTop < bottom);
  if (index < 0) return { index, translateY: AWAY };
  const end = ranges[index].bottom - textHeight;
  return { index, translateY: Math.max(scrollTop - end, 0) };
}

/** `texts` returns each group's text and the options of its last question. `place` gets a copy of the text. */
export function useStickyText(
  box: () => HTMLElement | null,
  place: () => HTMLElement | null,
  texts: (box: HTMLElement) => { text: HTMLElement; last: HTMLElement }[],
) {
  const translateY = ref(AWAY);
  let ticking = false;
  let shown = -1;

  function update(): void {
    ticking = false;
    const [from, to] = [box(), place()];
    if (!from || !to) return;
    // Measured each time, since pictures may have loaded.
    const groups = texts(from);
    const ranges = groups.map(({ text, last }) => ({
      top: text.offsetTop,
      bottom: last.offsetTop + last.offsetHeight,
    }));
    const { index, translateY: slid } = stickyPlace(ranges, from.scrollTop, to.offsetHeight);
    translateY.value = slid;
    if (index >= 0 && index !== shown) {
      const { text } = groups[index];
      const copy = text.cloneNode(true) as HTMLElement;
      to.replaceChildren(copy);
      copy.scrollTop = text.scrollTop;
    }
    shown = index;
  }

  function onScroll(): void {
    if (!ticking) requestAnimationFrame(update);
    ticking = true;
  }

  return { translateY, onScroll };
}
