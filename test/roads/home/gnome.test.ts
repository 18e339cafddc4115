/*
 * Takes a pupil through sign-in and a class on a GNOME desktop, and checks after each change of
 * window which one is seen and how large it is. The home window hides when the classroom opens,
 * and has to return when the classroom closes or the client is started again. Size and visibility
 * are read inside the pages, while one click goes to a computed point of the screen, so the
 * window's real position is tested too.
 */
import { expect, test } from 'vitest';
import { startSchool } from '@school/server';
import { pupil } from '@school/world';
import { startClient } from '@test/support/client';
import { hasGnome, openGnome } from '@test/support/gnome';
import { homeWindow, patience } from '@test/support/home';
import { startHomeApp } from './homeApp';

test.skipIf(!hasGnome)(
  'on GNOME a pupil signs in, has a class and always finds the home window again',
  { timeout: 120_000 },
  async () => {
    const school = await startSchool();
    const { display, env } = await openGnome();
    const app = await startHomeApp(school, { signedIn: false, display: env.DISPLAY, env });
    const { client, person } = app;
    /** Waits until the person sees the page with this size. */
    const isSeen = (page: number, ...size: [width: number, height: number]): Promise<void> =>
      expect.poll(() => client.run(page, '[document.hidden, innerWidth, innerHeight]')).toEqual([false, ...size]);
    await isSeen(app.page, 1070, 680);

    await person.clicks('学习');
    await person.clicks('去登录');
    await person.clicks('密码登录');
    await person.types('请输入手机号', pupil.phone);
    await person.types('请输入密码', pupil.password);
    await person.clicks({ role: 'button', name: '登录' });
    await person.clicks('去上课');
    const room = await homeWindow(client, '/classroom/');
    await isSeen(room.pageId, 1366, 768);
    // The home page stays loaded behind the classroom, so it can still be asked.
    await app.until('document.hidden');
    await client.do('close', { window: room.id });
    await isSeen(app.page, 1070, 680);

    // The window lies in the middle of the screen, and its buttons react to the mouse. Just after its return, it may still
    // change its size for a moment.
    const button = `document.querySelector('.win-header [aria-label="最小化"]').getBoundingClientRect().toJSON()`;
    await client.waitFor(async () => {
      const { x, y } = await app.run<DOMRect>(button);
      // The margins of the centred window are 148 and 44 pixels, and 8 more lead into the button.
      // The position is measured anew for each attempt, until a click has hidden the window.
      display.click((1366 - 1070) / 2 + x + 8, (768 - 680) / 2 + y + 8);
      return app.run('document.hidden');
    }, patience);
    // With the same data folder, the second start ends itself with code 0 and the first client's
    // window reappears.
    const later = await startClient({ school, dataDir: client.dataDir, display: env.DISPLAY, env });
    expect(await later.ended).toMatchObject({ code: 0 });
    await isSeen(app.page, 1070, 680);
    await school.close();
  },
);
