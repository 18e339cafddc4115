// Finds the elements that rules name.

export interface Target {
  element: HTMLElement;
  id: string;
  /** The element's index among all elements with that id. */
  vdQueryIndex: number;
}

const selectorOf = (id: string): string => (/^[#.]/.test(id) ? id : `.${id}`);

export const elementsOf = (id: string) => document.querySelectorAll<HTMLElement>(selectorOf(id));

export const getEventId = (element: Element, ids: string[]): string | undefined =>
  ids.find((id) => element.matches(selectorOf(id)));

/** Returns the clicked element or its nearest ancestor that has one of the ids. */
export function getHitTargets(ids: string[], clicked: Element): Omit<Target, 'vdQueryIndex'> | null {
  const element = ids.length > 0 ? clicked.closest<HTMLElement>(ids.map(selectorOf).join(',')) : null;
  return element && { element, id: getEventId(element, ids)! };
}

type Edges = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom' | 'width' | 'height'>;

/**
 * Looks at the vertical edges first: most elements lie above or below, and reading each edge is a call into the
 * browser.
 */
export function isTargetInViewport(rect: Edges, size: Pick<Window, 'innerWidth' | 'innerHeight'> = window): boolean {
  const { top } = rect;
  if (top < 0 ? rect.bottom <= 0 : top >= size.innerHeight) return false;
  return rect.width > 0 && rect.height > 0 && (rect.left < 0 ? rect.right > 0 : rect.left < size.innerWidth);
}
