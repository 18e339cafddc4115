import { roomStore } from '@kit/classroom/store/roomStore';
import { computed } from 'vue';

export const isFullScreen = computed(() => roomStore.state.ui.IS_FULL_SCREEN);

/** Lets the course-ware fill the room. The window keeps its size. */
export function setFullScreen(isOn: boolean): void {
  document.documentElement.classList.toggle('fullscreen', isOn);
  void roomStore.dispatch('ui/SET_IS_FULL_SCREEN', isOn);
}
