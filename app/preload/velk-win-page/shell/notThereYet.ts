// What stands in the place of the parts that are still to come. Each entry goes when its part is built.
import { $toast } from './widgets/toast';

/** For a way that leads to one of them. */
export function notThereYet(): void {
  // Whoever has sent the pupil there expects the page to end the wait.
  window._loading = false;
  $toast({ msg: '这个功能还在准备中，敬请期待～' });
}
