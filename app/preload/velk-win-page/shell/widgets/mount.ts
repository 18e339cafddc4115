import { h, render, type VNode } from 'vue';

/**
 * Shows something outside the tree of pages, at the end of `parent`, and answers how to take it away. `draw` runs again
 * when what it reads has changed. Nothing can be injected there: import the router.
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
