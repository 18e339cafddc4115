import { computed, shallowRef } from 'vue';
import { useListener } from './scope';

interface Drag {
  /** Both are pixels from the place where the drag began. */
  move(right: number, up: number): void;
  end(): void;
}

/** Follows the pointer over the whole page, from a press on a thumb until its release. */
export function useDrag() {
  const present = shallowRef<Drag & { from: MouseEvent }>();

  useListener(document, 'mousemove', ({ clientX, clientY }) => {
    const drag = present.value;
    drag?.move(clientX - drag.from.clientX, drag.from.clientY - clientY);
  });
  useListener(document, 'mouseup', () => {
    const drag = present.value;
    present.value = undefined;
    drag?.end();
  });

  return {
    isRunning: computed(() => present.value !== undefined),
    begin(from: MouseEvent, drag: Drag): void {
      present.value = { ...drag, from };
      drag.move(0, 0);
    },
  };
}

export type Dragging = ReturnType<typeof useDrag>;
