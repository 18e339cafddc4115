import { setTimeout as pause } from 'node:timers/promises';

export const HAS_TEXT = 'Boolean(document.body?.innerText.trim())';
export const HAS_CONTENT = `(${HAS_TEXT} ||
  Boolean(document.querySelector('img, svg, canvas, video, embed, object, button, input')) ||
  [...document.querySelectorAll('body, body *')].some((one) => getComputedStyle(one).backgroundImage !== 'none'))`;

/** Null as long as the page would show nothing, also because a style sheet is still on its way. */
const GROUND = `(() => {
  const sheets = document.readyState === 'complete' ? [] : [...document.querySelectorAll('link[rel=stylesheet]')];
  if (!sheets.every(({ sheet, disabled }) => sheet || disabled) || !${HAS_CONTENT}) return null;
  const colours = [document.body, document.documentElement].map((one) => getComputedStyle(one).backgroundColor);
  return colours.find((colour) => !/^rgba.* 0\\)$/.test(colour)) ?? '';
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
