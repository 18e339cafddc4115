import { setTimeout as pause } from 'node:timers/promises';

export const HAS_TEXT = 'Boolean(document.body?.innerText.trim())';
export const HAS_CONTENT = `(${HAS_TEXT} ||
  Boolean(document.querySelector('img, svg, canvas, video, embed, object, button, input')) ||
  [...document.querySelectorAll('body, body *')].some((one) => getComputedStyle(one).backgroundImage !== 'none'))`;

/** Returns null while the page would show nothing, for example because a style sheet is still loading. */
const GROUND = `(() => {
  const sheets = document.readyState === 'complete' ? [] : [...document.querySelectorAll('link[rel=stylesheet]')];
  if (!sheets.every(({ sheet, disabled }) => sheet || disabled) || !${HAS_CONTENT}) return null;
  // Many pages colour not their body, but what fills it.
  for (let one = document.elementFromPoint(1, innerHeight / 2) ?? document.body; one; one = one.parentElement) {
    const colour = getComputedStyle(one).backgroundColor;
    if (!/^rgba.* 0\\)$/.test(colour)) return colour;
  }
  return '';
})()`;

const LOOK_EVERY_MS = 20;

interface UnseenPage {
  isInSight(): boolean;
  evaluate(expression: string): Promise<unknown>;
}

/**
 * The browser reports a page's first picture only if it draws one, so a hidden page is asked instead. Resolves with the
 * page's background colour, or "" for none, as soon as there is something to see. Resolves with undefined if the page
 * is not wanted any more or has come into sight. While `condition` is false in the page, what it shows does not count.
 */
export async function groundOnceFilled(
  page: UnseenPage,
  isWanted: () => boolean,
  condition: string,
): Promise<string | undefined> {
  while (isWanted() && !page.isInSight()) {
    const ground = await page.evaluate(`${condition} ? ${GROUND} : null`).catch(() => null);
    if (typeof ground === 'string') return isWanted() ? ground : undefined;
    await pause(LOOK_EVERY_MS);
  }
  return undefined;
}
