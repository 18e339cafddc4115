import { type DirectiveBinding, h, type ObjectDirective, shallowReactive } from 'vue';
import LoadingMask from './LoadingMask.vue';
import { mountAtEnd } from './mount';

declare module 'vue' {
  interface HTMLAttributes {
    /** The text of the mask that `v-loading` lays over the element. */
    'loading-text'?: string;
  }
}

export interface LoadingOptions {
  /** If absent, the mask covers the whole window. */
  target?: Element | string;
  text?: string;
  background?: string;
  fullscreen?: boolean;
  /** Adds the mask to the page's body, whatever its target. */
  body?: boolean;
  /** Keeps the page from scrolling under a mask that covers the whole window. */
  lock?: boolean;
  /** Shows the picture for loading pages instead of the small spinner. */
  page?: boolean;
  customClass?: string;
}

export interface Mask {
  setText(text: string): void;
  close(): void;
}

const FADE_MS = 600;

let overWindow: Mask | undefined;

/** The classes that masks need on their parents. A mask that fades out must not remove those of the next one. */
const lent = new Set<{ parent: Element; names: string[] }>();

function lendClasses(parent: Element, isLocked: boolean): () => void {
  const isPlaced = ['absolute', 'fixed', 'sticky'].includes(getComputedStyle(parent).position);
  const names = [...(isPlaced ? [] : ['loading-parent--relative']), ...(isLocked ? ['loading-parent--hidden'] : [])];
  const loan = { parent, names };
  lent.add(loan);
  parent.classList.add(...names);
  return () => {
    lent.delete(loan);
    const needed = [...lent].flatMap((other) => (other.parent === parent ? other.names : []));
    parent.classList.remove(...names.filter((name) => !needed.includes(name)));
  };
}

/** Shows a mask. At most one mask covers the whole window, so a second call returns the first mask. */
export function $loading({ target, body, lock = false, fullscreen = true, ...look }: LoadingOptions = {}): Mask {
  const over = (typeof target === 'string' ? document.querySelector(target) : target) ?? document.body;
  fullscreen &&= over === document.body;
  if (fullscreen && overWindow) return overWindow;

  const parent = body ? document.body : over;
  const props = shallowReactive({ ...look, text: look.text ?? '', fullscreen, visible: true });
  const returnClasses = lendClasses(parent, fullscreen && lock);
  const remove = mountAtEnd(() => h(LoadingMask, { ...props }), parent);
  const mask: Mask = {
    setText: (text) => void (props.text = text),
    close() {
      if (!props.visible) return;
      props.visible = false;
      if (overWindow === mask) overWindow = undefined;
      setTimeout(() => {
        remove();
        returnClasses();
      }, FADE_MS);
    },
  };
  if (fullscreen) {
    overWindow = mask;
    // The mask keeps further clicks from the pressed button, but a second Enter would still reach it.
    (document.activeElement as HTMLElement | null)?.blur();
  }
  return mask;
}

const masks = new WeakMap<Element, Mask>();

function closeMaskOf(element: Element): void {
  masks.get(element)?.close();
  masks.delete(element);
}

type Modifier = 'fullscreen' | 'lock' | 'page';

function follow(element: Element, { value, modifiers }: DirectiveBinding<boolean, Modifier>): void {
  if (!value) return closeMaskOf(element);
  if (masks.has(element)) return;
  const { fullscreen, lock, page } = modifiers;
  const text = element.getAttribute('loading-text') ?? '加载中...';
  masks.set(element, $loading({ target: fullscreen ? undefined : element, lock, page, text }));
}

/** `v-loading="flag"`, with the element's `loading-text`. */
export const vLoading: ObjectDirective<Element, boolean, Modifier> = {
  mounted: follow,
  updated: follow,
  unmounted: closeMaskOf,
};
