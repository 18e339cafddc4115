/*
 * Lays an image preview over the page until the user or the caller closes it.
 */
import { h } from 'vue';
import ImagePreview from './ImagePreview.vue';
import { mountAtEnd } from './mount';

export function $imgPreview(options: { imgList?: string[]; currentIndex?: number } = {}): { close(): void } {
  const close = mountAtEnd(() => h(ImagePreview, { ...options, onClose: () => close() }));
  return { close };
}
