// Where an answer card lies in its area, and how the pupil moves it out of the way.
import { reactive, type ShallowRef } from 'vue';
import { useDrag } from '@kit/useDrag';

/** The distance in pixels that a card keeps from the edges when it is pulled back into its area. */
const MARGIN = 6;

type Element = Readonly<ShallowRef<HTMLElement | null>>;

/** `left` and `bottom` are pixels from those edges of the area. */
export function useCardPlace(area: Element, card: Element, bottom: number) {
  const place = reactive({ left: 0, bottom });
  const drag = useDrag();
  let hasMoved = false;

  function measured() {
    const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = card.value!;
    const { offsetWidth, offsetHeight } = area.value!;
    const room = { width: offsetWidth - width, height: offsetHeight - height };
    return { left, top, room, right: room.width - left, bottom: room.height - top };
  }

  /** Moves the card, but not beyond the edges. */
  function move(across: number, down: number): void {
    const { left, top, right, bottom } = measured();
    if (!hasMoved) place.left = left;
    hasMoved = true;
    const isStopped = {
      across: (left <= 0 && across <= 0) || (right <= 0 && across >= 0),
      down: (bottom <= 0 && down >= 0) || (top < 0 && down <= 0),
    };
    if (!isStopped.across) place.left += across;
    if (!isStopped.down) place.bottom -= down;
  }

  /** Keeps the card inside the area, whose size may have changed. A card that was never moved stays in the middle. */
  function pullBack(): void {
    if (!card.value || !area.value) return;
    const { left, top, room, right, bottom } = measured();
    if (!hasMoved) {
      place.left = Math.round(room.width / 2);
      return;
    }
    if (left <= 0) place.left = 0;
    else if (right <= MARGIN) place.left = room.width - MARGIN;
    if (top <= MARGIN) place.bottom = room.height - MARGIN;
    else if (bottom <= 0) place.bottom = 0;
  }

  function press(event: PointerEvent): void {
    let last = { right: 0, up: 0 };
    drag.begin(event, {
      move(right, up) {
        if (right !== last.right || up !== last.up) move(right - last.right, last.up - up);
        last = { right, up };
      },
      end: () => void (hasMoved && pullBack()),
    });
  }

  return { place, pullBack, press };
}
