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
  /** The whole window when absent. */
  target?: Element | string;
  text?: string;
  background?: string;
  fullscreen?: boolean;
  /** The mask lies in the page's body, whatever its target. */
  body?: boolean;
  /** The page does not scroll under a mask over the whole window. */
  lock?: boolean;
  /** The picture of a loading page in place of the small spinner. */
  page?: boolean;
  customClass?: string;
}

export interface Mask {
  setText(text: string): void;
  close(): void;
}

const FADE_MS = 600;

let overWindow: Mask | undefined;

/** The classes that each mask needs its parent to have: one that is fading must not take them from the next. */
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

/** There is one mask over the whole window at most: who asks for a second gets the first. */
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
    // The mask keeps the mouse from the button that has been pressed, but not a second Enter.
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
