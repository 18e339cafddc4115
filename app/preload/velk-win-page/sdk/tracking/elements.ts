// Finds the elements that rules name.

export interface Target {
  element: HTMLElement;
  id: string;
  /** Its place among the elements of that id. */
  vdQueryIndex: number;
}

const selectorOf = (id: string): string => (/^[#.]/.test(id) ? id : `.${id}`);

export const getEventId = (element: Element, ids: string[]): string | undefined =>
  ids.find((id) => element.matches(selectorOf(id)));

/** The nearest element around the clicked one that has one of the ids. */
export function getHitTargets(ids: string[], clicked: Element): Omit<Target, 'vdQueryIndex'> | null {
  const element = ids.length > 0 ? clicked.closest<HTMLElement>(ids.map(selectorOf).join(',')) : null;
  return element && { element, id: getEventId(element, ids)! };
}

type Edges = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom' | 'width' | 'height'>;

export function isTargetInViewport({ left, top, right, bottom, width, height }: Edges, size = window): boolean {
  const reachesIn = (start: number, end: number, length: number): boolean => (start < 0 ? end > 0 : start < length);
  return width > 0 && height > 0 && reachesIn(left, right, size.innerWidth) && reachesIn(top, bottom, size.innerHeight);
}

export function getVisibleTargets(ids: string[]): { hit: Target[]; unhit: Target[]; noDomList: string[] } {
  const found = { hit: [] as Target[], unhit: [] as Target[], noDomList: [] as string[] };
  // Asking the window for its size is as dear as asking an element.
  const size = { innerWidth, innerHeight } as typeof window;
  for (const id of ids) {
    const elements = document.querySelectorAll<HTMLElement>(selectorOf(id));
    if (elements.length === 0) found.noDomList.push(id);
    elements.forEach((element, vdQueryIndex) => {
      const isIn = isTargetInViewport(element.getBoundingClientRect(), size);
      (isIn ? found.hit : found.unhit).push({ element, id, vdQueryIndex });
    });
  }
  return found;
}
