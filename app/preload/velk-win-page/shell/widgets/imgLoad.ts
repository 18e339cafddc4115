import type { FunctionDirective } from 'vue';

declare module 'vue' {
  interface ImgHTMLAttributes {
    /** What `v-img-load` shows until its picture has loaded, and if that fails. */
    'default-img'?: string;
  }
}

const states = new WeakMap<HTMLImageElement, { fallback: string; wanted?: string }>();

function show(element: HTMLImageElement, url: string, isAwaited = false): void {
  if (url) element.src = url;
  // A picture that is still loading keeps its place. A missing picture leaves no gap.
  element.style.opacity = url ? '' : '0';
  element.style.display = url || isAwaited ? '' : 'none';
}

/** `v-img-load="url"`: shows the picture only once it has loaded, so a broken one never appears. */
export const vImgLoad: FunctionDirective<HTMLImageElement, string | null | undefined> = (element, { value }) => {
  const state = states.get(element) ?? { fallback: element.getAttribute('default-img') ?? '' };
  if (!states.has(element)) show(element, state.fallback, true);
  states.set(element, state);
  element.removeAttribute('default-img');

  const url = value ?? '';
  if (url === state.wanted) return;
  state.wanted = url;
  if (!url) return show(element, state.fallback);
  const trial = new Image();
  // A slow picture must not replace the one that was asked for after it.
  trial.onload = () => state.wanted === url && show(element, url);
  trial.onerror = () => {
    if (state.wanted !== url) return;
    // The next update tries again.
    state.wanted = undefined;
    show(element, state.fallback);
  };
  trial.src = url;
};
