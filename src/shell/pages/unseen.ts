import { setTimeout as pause } from 'node:timers/promises';

export const HAS_TEXT = 'Boolean(document.body?.innerText.trim())';
export const HAS_CONTENT = `(${HAS_TEXT} ||
  Boolean(document.querySelector('img, svg, canvas, video, embed, object, button, input')) ||
  [...document.querySelectorAll('body, body *')].some((one) => getComputedStyle(one).backgroundImage !== 'none'))`;

/** Null as long as the page would show nothing, also because a style sheet is still on its way. */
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
 * The browser tells of a first picture only where it draws one, so a page that is out of sight is asked. Answers the
 * colour of its ground, "" for none, as soon as there is something to see; nothing when it is given up.
 */
export async function groundOnceFilled(page: UnseenPage, isWanted: () => boolean): Promise<string | undefined> {
  while (isWanted() && !page.isInSight()) {
    const ground = await page.evaluate(GROUND).catch(() => null);
    if (typeof ground === 'string') return isWanted() ? ground : undefined;
    await pause(LOOK_EVERY_MS);
  }
  return undefined;
}
