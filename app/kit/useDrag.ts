import { computed, shallowRef } from 'vue';
import { useListener } from './scope';

interface Drag {
  /** Both are pixels from the place where the drag began. */
  move(right: number, up: number): void;
  end(): void;
}

/**
 * Follows the mouse, a pen or a finger over the whole page, from a press until its release. What is dragged needs the
 * style `touch-action: none`, or the browser takes the finger for one that scrolls, and ends the drag.
 */
export function useDrag() {
  const present = shallowRef<Drag & { from: PointerEvent }>();

  /** Other fingers may touch the screen meanwhile. */
  const draggedBy = ({ pointerId }: PointerEvent) =>
    present.value?.from.pointerId === pointerId ? present.value : undefined;

  function end(event: PointerEvent): void {
    const drag = draggedBy(event);
    if (!drag) return;
    present.value = undefined;
    drag.end();
  }

  useListener(document, 'pointermove', (event) => {
    const drag = draggedBy(event);
    drag?.move(event.clientX - drag.from.clientX, drag.from.clientY - event.clientY);
  });
  useListener(document, 'pointerup', end);
  useListener(document, 'pointercancel', end);

  return {
    isRunning: computed(() => present.value !== undefined),
    /** Only the first finger on the screen drags. */
    begin(from: PointerEvent, drag: Drag): void {
      if (!from.isPrimary) return;
      present.value = { ...drag, from };
      drag.move(0, 0);
    },
  };
}

export type Dragging = ReturnType<typeof useDrag>;
