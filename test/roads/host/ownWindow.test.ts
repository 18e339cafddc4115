/*
 * Checks what the desktop and the person's folders get to see of the client: window buttons,
 * dragging, title, icon and launcher files. Clients are started as whole programs. On a test
 * display they get real mouse input, and the task bar is read back, while scripts run in the home
 * page give the page's own view of the same window. The last test is not tied to a display and
 * looks at the files left in a fresh home folder.
 */
import { mkdir, readdir, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { PNG } from 'pngjs';
import { describe, expect, onTestFinished, test } from 'vitest';
import { type Client, startClient } from '@test/support/client';
import { wineLacks } from '@test/support/clientSystem';
import { hasDisplay, openDisplay } from '@test/support/display';
import { homeWindow, ownFolder, patience, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';

const school = await schoolOfFile();

/**
 * A script for the page. The property comes back as text with its unit, such as 0px, so it has to
 * be parsed before any reckoning.
 */
const toKeepFree = `getComputedStyle(document.documentElement).getPropertyValue('--window-buttons-width')`;

describe.skipIf(!hasDisplay)('on a display', { timeout: 120_000 }, () => {
  test.each([
    ['no buttons of the browser lie over the page', '', true],
    ['where the person’s own setting keeps them, the page is told their width', ':minimize,maximize,close', false],
  ])('%s', async (_, layout, isFree) => {
    const own = await testFolder();
    await mkdir(join(own, 'gtk-3.0'));
    // With an empty layout, && yields the empty string, so the file is there but sets nothing.
    await writeFile(join(own, 'gtk-3.0/settings.ini'), layout && `[Settings]\ngtk-decoration-layout=${layout}\n`);
    const display = await openDisplay();
    // The configuration folder is the fresh one, so GTK reads the file written above and not the
    // settings of whoever runs the test.
    const env = { XDG_CONFIG_HOME: own, XDG_CURRENT_DESKTOP: '', WAYLAND_DISPLAY: '' };
    const client = await startClient({ school, display: display.name, env });
    const { pageId } = await homeWindow(client);
    // The positions below are reckoned from this width, so nothing is measured until the window
    // has it.
    await client.waitFor(async () => (await client.run(pageId, 'innerWidth')) === 1070);
    const kept = Number.parseInt((await client.run(pageId, toKeepFree)) as string);
    expect(kept === 0).toBe(isFree && !wineLacks('a window without the browser’s buttons'));
    const buttonsEnd = await client.run(pageId, `document.querySelector('header nav').getBoundingClientRect().right`);
    // The page's buttons end 12 pixels before the strip that is kept free: at 1058 if nothing is
    // kept, at 958 if 100 pixels are.
    expect(buttonsEnd).toBe(1070 - kept - 12);

    // When dragging moves the window, the page's header is in place.
    await client.waitFor(() => {
      // Each attempt reads the position afresh and counts only if the window ends up lower than
      // before. A drag that had no effect is simply repeated.
      const { x, y } = display.activeWindow();
      display.drag(x + 300, y + 20, 0, 20);
      return display.activeWindow().y > y;
    }, patience);

    // Each of the page's three buttons gets a real click, at the height of the browser's own.
    await client.run(
      pageId,
      `addEventListener('click', (event) => {
        event.stopPropagation();
        window.clicked = event.target.closest('button')?.value;
      }, true)`,
    );
    // The window may still be moving to its place.
    const click = (left: number, top: number): void => {
      const { x, y, width } = display.activeWindow();
      // While the window has another width, the click is left out, and the loop below tries again.
      if (width === 1078) display.click(x + left, y + top);
    };
    // The buttons are taken from right to left, 36 pixels apart. If they end at 1058, the clicks
    // fall at 1054, 1018 and 982. The listener above catches each click before the button does, so
    // even quit does not end the client.
    for (const [index, name] of ['quit', 'max', 'min'].entries()) {
      await client.waitFor(async () => {
        // The outcome of the last attempt is looked at before another click is made. Without a
        // match the function returns nothing, so waitFor goes on.
        if ((await client.run(pageId, 'window.clicked')) === name) return true;
        click(Number(buttonsEnd) - 36 * index - 4, 18);
      });
    }
    if (isFree) return;
    // This shows that the browser's own buttons are really there.
    click(1070 - 12, 16);
    expect((await client.ended).code).toBe(0);
  });

  test('name and icon come from the runtime file, and changing them deletes no cookies or page storage', async () => {
    const display = await openDisplay();
    const shows = async (client: Client, title: string, colour: string): Promise<number> => {
      const { pageId } = await homeWindow(client);
      // The title and the colour change with the runtime file, but the group has to stay the same.
      await expect.poll(() => display.inTaskBar(), { timeout: patience }).toEqual({ title, group: 'korvani', colour });
      return pageId;
    };
    const quit = async (client: Client, page: number): Promise<void> => {
      // The timer lets the script return before the client quits; otherwise its answer could be
      // lost together with the page.
      await client.run(page, `void setTimeout(() => KCefClient.invokeMethod('ExitStudentInfo'))`);
      expect(await client.ended).toMatchObject({ code: 0, stderr: '' });
    };
    const first = await startClient({ school, display: display.name });
    const page = await shows(first, '柯瓦尼网校', '#12715b');
    // These are only kept by the browser, unlike the home page's local storage, which the client saves itself.
    const keep = `document.cookie = 'kept=1; max-age=3600'; caches.open('kept').then(() => {})`;
    await first.run(page, keep);
    await quit(first, page);

    const icon = join(await testFolder(), 'red.png');
    const red = new PNG({ width: 100, height: 100 });
    // fill repeats the four bytes through the whole buffer, so every pixel is cc2200 at full
    // opacity, the colour expected in the task bar.
    red.data.fill(Buffer.from('cc2200ff', 'hex'));
    await writeFile(icon, PNG.sync.write(red));
    const runtime = { appTitle: '新课堂', icon: relative('dist/client/static', icon) };
    const titles: string[] = [];
    // Titles are collected from before the second start, ten times a second, so that a window
    // shown only for a moment can be caught too.
    const watch = setInterval(() => titles.push(...display.titles()), 100);
    onTestFinished(() => clearInterval(watch));
    // The same data folder is used again, which is why the first client had to end before this one
    // starts.
    const second = await startClient({ school, display: display.name, dataDir: first.dataDir, runtime });
    const again = await shows(second, '新课堂', '#cc2200');
    // The browser has opened no window of its own, whose title would end with the browser's name.
    expect(titles.filter((title) => title.includes(' - '))).toEqual([]);
    // The cookie was set with a max-age, so it is not one that ends with the browser's session.
    expect(await second.run(again, 'document.cookie')).toContain('kept=1');
    expect(await second.run(again, 'caches.keys()')).toEqual(['kept']);
  });
});

test.each([
  ['is missing', 'none.png'],
  ['is no picture', 'assets/page.css'],
])('a client whose icon %s starts all the same, and nothing is put on the desktop', async (_, icon) => {
  const dataDir = await testFolder();
  const home = await testFolder();
  // The folder exists, so its absence cannot be the reason why nothing is put there.
  await mkdir(join(home, 'Desktop'));
  // The browser starts with a new profile.
  await mkdir(join(ownFolder({ dataDir }), 'browser'), { recursive: true });
  // With the XDG variables empty, programs fall back to folders below HOME, where the search at
  // the end would find what they wrote.
  const env = { HOME: home, XDG_CONFIG_HOME: '', XDG_DATA_HOME: '' };
  const client = await startClient({ school, dataDir, runtime: { icon }, env });
  const { pageId } = await homeWindow(client);
  expect(await client.run(pageId, toKeepFree)).toBe('0px');
  await client.run(pageId, `void setTimeout(() => KCefClient.invokeMethod('ExitStudentInfo'))`);
  await client.ended;
  if (wineLacks('the icons that a browser for Windows makes')) return;
  // The search covers the whole home folder, so a launcher file in a hidden folder counts as much
  // as one on the desktop.
  expect((await readdir(home, { recursive: true })).filter((path) => path.endsWith('.desktop'))).toEqual([]);
});
