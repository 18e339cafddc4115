// Where an answer card lies in its area, and how the pupil moves it out of the way.
import { onScopeDispose, reactive, type ShallowRef } from 'vue';

/** The distance in pixels that a card keeps from the edges when it is pulled back into its area. */
const MARGIN = 6;

type Element = Readonly<ShallowRef<HTMLElement | null>>;

/** `left` and `bottom` are pixels from those edges of the area. */
export function useCardPlace(area: Element, card: Element, bottom: number) {
  const place = reactive({ left: 0, bottom });
  let hasMoved = false;
  /** The last place of the mouse. `movementX` and `movementY` cannot be used: they may be in pixels of the screen. */
  let last = { clientX: 0, clientY: 0 };

  function measured() {
    const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = card.value!;
    const { offsetWidth, offsetHeight } = area.value!;
    const room = { width: offsetWidth - width, height: offsetHeight - height };
    return { left, top, room, right: room.width - left, bottom: room.height - top };
  }

  /** Moves the card, but not beyond the edges. */
  function move(event: MouseEvent): void {
    const across = event.clientX - last.clientX;
    const down = event.clientY - last.clientY;
    last = event;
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

  function release(event: MouseEvent): void {
    if (hasMoved) {
      pullBack();
      move(event);
    }
    stop();
  }

  function stop(): void {
    document.removeEventListener('mousemove', move);
    document.removeEventListener('mouseup', release);
  }
  onScopeDispose(stop);

  function press(event: MouseEvent): void {
    last = event;
    document.addEventListener('mousemove', move);
    document.addEventListener('mouseup', release);
  }

  return { place, pullBack, press };
}
