// Where an answer card lies in its area, and how the pupil moves it out of the way.
import { onScopeDispose, reactive, type ShallowRef } from 'vue';

/** Pixels that a card keeps from the edges to which it is pulled back. */
const MARGIN = 6;

type Element = Readonly<ShallowRef<HTMLElement | null>>;

/** `left` and `bottom` are pixels from those edges of the area. */
export function useCardPlace(area: Element, card: Element, bottom: number) {
  const place = reactive({ left: 0, bottom });
  let hasMoved = false;
  /** Where the mouse was. What an event tells of its movement is in pixels of the screen, not always of the page. */
  let last = { clientX: 0, clientY: 0 };

  function measured() {
    const { offsetLeft: left, offsetTop: top, offsetWidth: width, offsetHeight: height } = card.value!;
    const { offsetWidth, offsetHeight } = area.value!;
    const room = { width: offsetWidth - width, height: offsetHeight - height };
    return { left, top, room, right: room.width - left, bottom: room.height - top };
  }

  /** A card that has reached an edge goes no further. */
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

  /** Into the area, which may have become smaller. Until the pupil has moved it, a card stays in the middle. */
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
