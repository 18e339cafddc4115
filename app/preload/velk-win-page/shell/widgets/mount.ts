import { h, render, type VNode } from 'vue';

/**
 * Shows something outside the application's component tree, at the end of `parent`. Returns a function that removes it.
 * `draw` runs again when its data changes. `inject` does not work there: import the router instead of `useRouter`.
 */
export function mountAtEnd(draw: () => VNode, parent: Element = document.body): () => void {
  const holder = parent.appendChild(document.createElement('div'));
  holder.style.cssText = 'display: contents; border-radius: inherit';
  render(h({ render: draw }), holder);
  return () => {
    render(null, holder);
    holder.remove();
  };
}
