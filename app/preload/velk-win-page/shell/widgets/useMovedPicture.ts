// Lets the pointer move a picture that is larger than its area, but not beyond the picture's own edges.
import { clamp } from 'lodash-es';
import { computed, ref, type ShallowRef } from 'vue';
import { useDrag } from '@kit/useDrag';

/** How many pixels the pointer may move during a click. */
const CLICK_REACH = 4;

/** The picture fits its element at scale 1; the turn is in degrees. */
export function useMovedPicture(
  picture: Readonly<ShallowRef<HTMLImageElement | null>>,
  look: () => { scale: number; turn: number },
) {
  const place = ref({ x: 0, y: 0 });
  const drag = useDrag();
  let way = 0;

  function move(x: number, y: number): void {
    const { offsetWidth, offsetHeight, naturalWidth, naturalHeight } = picture.value!;
    const { scale, turn } = look();
    const shown = scale * Math.min(offsetWidth / naturalWidth, offsetHeight / naturalHeight) || 0;
    const [width, height] = turn % 180 ? [naturalHeight, naturalWidth] : [naturalWidth, naturalHeight];
    const [roomX, roomY] = [shown * width - offsetWidth, shown * height - offsetHeight].map((more) =>
      Math.max(0, more / 2),
    );
    place.value = { x: clamp(x, -roomX, roomX), y: clamp(y, -roomY, roomY) };
  }

  return {
    translate: computed(() => `${place.value.x}px ${place.value.y}px`),
    /** Call this after the picture's size or rotation has changed. */
    keepWithin: () => move(place.value.x, place.value.y),
    /** Tells a click handler whether the click has ended a move. */
    hasMoved: () => way > CLICK_REACH,
    press: (event: PointerEvent): void => {
      const { x, y } = place.value;
      way = 0;
      drag.begin(event, {
        move(right, up) {
          way = Math.max(way, Math.hypot(right, up));
          move(x + right, y - up);
        },
        end: () => undefined,
      });
    },
  };
}
