/*
 * Opens a class whose whole page is one button for leaving, double clicks it on a real display,
 * and records which clicks and keys the home page gets. The home page is covered by a button of
 * its own, so a stray second click would be recorded there.
 */
import { expect, test } from 'vitest';
import { hasDisplay, openDisplay } from '@test/support/display';
import { homeWindow, schoolOfFile } from '@test/support/home';
import { openRoom } from './openRoom';

const school = await schoolOfFile();

/**
 * Covers the whole page, so the exact position of a click does not matter.
 */
const OVER_ALL = 'position: fixed; inset: 0; z-index: 9';

test.skipIf(!hasDisplay)(
  'if a double click closes a class, its second half hits nothing in the home window',
  async () => {
    const display = await openDisplay();
    const leave = `<button style="${OVER_ALL}" onclick="ZI2Dodeve.invokeMethod.exitClassRoom()">离开</button>`;
    const { client } = await openRoom(school, leave, { display: display.name });
    const home = (await client.windows()).find(({ url }) => url.includes('/home'))!.pageId;
    await client.run(
      home,
      `document.body.insertAdjacentHTML('beforeend', '<button id="all" style="${OVER_ALL}"></button>');
    heard = [];
    addEventListener('click', ({ screenX }) => heard.push(screenX), true);
    addEventListener('keydown', ({ key }) => heard.push(key), true);`,
    );
    // By the second click, the home window is there.
    display.click(500, 350, 2, 250);
    await homeWindow(client);
    // Any other click counts at once, and the page has kept the keyboard.
    display.press('a');
    // This click is at another x than the double click. A second half that came through would put
    // 500 into the list, which must be exactly the key and then 600.
    display.click(600, 350);
    await expect.poll(() => client.run(home, 'heard')).toEqual(['a', 600]);
  },
);
