import { onMounted, onScopeDispose, type Ref } from 'vue';
import { client } from '../client';
import { Told } from '../wire';

/** Containers are created with a size of one pixel. This places each of them over the stage, and keeps it there. */
export function useStage(stage: Readonly<Ref<HTMLElement | null>>): void {
  const names = new Set<string>();

  function place(): void {
    const { x, y, width, height } = stage.value!.getBoundingClientRect();
    const bounding = { x: Math.round(x), y: Math.round(y), width: Math.round(width), height: Math.round(height) };
    for (const name of names) void client.bvManager.updateBrowserView({ name, bounding });
  }

  client.invokeEmitOn.on(Told.ready, (container) => {
    names.add((container as { name: string }).name);
    place();
  });
  onMounted(() => addEventListener('resize', place));
  onScopeDispose(() => removeEventListener('resize', place));
}
