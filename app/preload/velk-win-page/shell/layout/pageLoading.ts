import { ref } from 'vue';

declare global {
  interface Window {
    /** Shows the mask over the page area. Pages set it while they load. */
    _loading: boolean;
  }
}

export const pageLoading = ref(false);

Object.defineProperty(window, '_loading', {
  configurable: true,
  get: () => pageLoading.value,
  set: (isLoading: boolean) => (pageLoading.value = Boolean(isLoading)),
});
