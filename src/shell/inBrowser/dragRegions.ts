// The style "app-region: drag" marks where a page can be grabbed to move the window. The browser heeds it only in the
// window's own document, so the page reports where these places are.
import type { DragRegion } from './protocol';

const names = ['app-region', '-webkit-app-region'];

const regionOf = (style: CSSStyleDeclaration): string =>
  names.map((name) => style.getPropertyValue(name)).find((value) => value === 'drag' || value === 'no-drag') ?? '';

/** Returns the selectors of all rules that set a region, so that only few elements need to be measured. */
function selectors(): string[] {
  const found: string[] = ['[style*="app-region"]'];
  const search = (rules: CSSRuleList): void => {
    for (const rule of rules) {
      if (rule instanceof CSSStyleRule) {
        if (regionOf(rule.style)) found.push(rule.selectorText);
      } else if ('cssRules' in rule) search(rule.cssRules as CSSRuleList);
    }
  };
  for (const sheet of [...document.styleSheets, ...document.adoptedStyleSheets]) {
    try {
      search(sheet.cssRules);
    } catch {
      // The rules of another site's style sheet cannot be read.
    }
  }
  return found;
}

function measure(): DragRegion[] {
  const regions: DragRegion[] = [];
  for (const element of document.querySelectorAll(selectors().join(','))) {
    const region = regionOf(getComputedStyle(element));
    const { x, y, width, height } = element.getBoundingClientRect();
    if (region && width > 0 && height > 0) regions.push({ x, y, width, height, drag: region === 'drag' });
  }
  return regions;
}

export function watchDragRegions(report: (regions: DragRegion[]) => void): void {
  let last = '[]';
  let due: ReturnType<typeof setTimeout> | undefined;
  const look = (): void => {
    due = undefined;
    const regions = measure();
    const text = JSON.stringify(regions);
    if (text === last) return;
    last = text;
    report(regions);
  };
  const soon = (): void => {
    due ??= setTimeout(look, 100);
  };
  const changes = new MutationObserver(soon);
  addEventListener('DOMContentLoaded', () => {
    soon();
    changes.observe(document, {
      subtree: true,
      childList: true,
      attributes: true,
      attributeFilter: ['style', 'class', 'hidden'],
    });
  });
  addEventListener('load', soon);
  addEventListener('resize', soon);
}
