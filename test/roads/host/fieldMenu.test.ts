import { expect, test, vi } from 'vitest';
import { hasDisplay, openDisplayHere } from '@test/support/display';
import { openHost } from '@test/support/host';

const SCHOOL = 'https://www.school.test/';

test.skipIf(!hasDisplay)('a text field has a menu to cut, copy, paste and select', async () => {
  const display = await openDisplayHere();
  const field = `<style>* { margin: 0 }</style><textarea style="width: 300px; height: 60px">words</textarea>`;
  const host = await openHost({ [SCHOOL]: field }, { headless: false });
  const window = host.windows.create({ width: 600, height: 400, page: { hosts: ['www.school.test'] } });
  await window.page.load(SCHOOL);
  const menu = `document.querySelector('[popover]')?.getBoundingClientRect().toJSON()`;
  const choose = async (index: number): Promise<void> => {
    const { x, y } = display.activeWindow();
    const { left, top, height } = await vi.waitFor(
      async () => {
        // The browser loses a click that comes as soon as the window.
        display.rightClick(x + 50, y + 30);
        return vi.waitFor(async () => {
          const place = (await window.page.run(menu)) as DOMRect | undefined;
          if (!place?.height) throw new Error('no menu');
          return place;
        }, 2000);
      },
      { timeout: 10_000 },
    );
    display.click(x + left + 20, y + top + 6 + ((height - 12) / 4) * (index + 0.5));
    await expect.poll(() => window.page.run(menu)).toBeUndefined();
  };
  const value = (): Promise<unknown> => window.page.run('document.querySelector("textarea").value');
  await choose(3);
  await choose(0);
  await expect.poll(value).toBe('');
  await choose(2);
  await choose(2);
  await expect.poll(value).toBe('wordswords');
});
