// From the start of the client into a class, using only the keyboard.
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { pupil } from '@school/world';
import { homeWindow, patience } from '@test/support/home';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 180_000 });

/** Runs in the page. Returns the name of the element with the focus, and whether a pupil can see that it has it. */
function inFocus(): { name: string; isSeen: boolean; isInDialog: boolean } {
  const element = document.activeElement as HTMLElement;
  const { outlineStyle } = getComputedStyle(element);
  const name = [element.ariaLabel, element.getAttribute('placeholder'), element.innerText].find(Boolean) ?? '';
  // After the last element, Tab leaves the page for a moment, and then starts again.
  const isSeen =
    element === document.body ||
    outlineStyle !== 'none' ||
    getComputedStyle(element.parentElement!).boxShadow !== 'none';
  return { name: name.trim(), isSeen, isInDialog: element.closest('[role=dialog]') !== null };
}

const focusOf = (app: HomeApp) => app.run<ReturnType<typeof inFocus>>(`(${String(inFocus)})()`);
const press = (app: HomeApp, keys: string) => app.client.press(app.page, keys);
const isAt = (app: HomeApp, name: string) => expect.poll(async () => (await focusOf(app)).name).toBe(name);

/** Presses Tab until the element with this name has the focus. Returns all elements that had it on the way. */
async function tabTo(app: HomeApp, name: string): Promise<Awaited<ReturnType<typeof focusOf>>[]> {
  const stops = [];
  for (let presses = 0; presses < 60; presses++) {
    await press(app, 'Tab');
    const stop = await focusOf(app);
    stops.push(stop);
    if (stop.name === name) return stops;
  }
  throw new Error(`Tab does not lead to "${name}", but to ${stops.map((stop) => stop.name).join(', ')}`);
}

test(
  'with only the keyboard a pupil signs in and opens the live lesson, and always sees what has the focus',
  async () => {
    // This school is new, since a school remembers wrong passwords, and would ask the next pupil for more.
    const school = await startSchool();
    onTestFinished(() => school.close());
    const app = await startHomeApp(school, { signedIn: false });
    const stops = await tabTo(app, '学习');
    await press(app, 'Enter');
    await app.person.sees('你还没有登录哦～');
    stops.push(...(await tabTo(app, '去登录')));

    await press(app, 'Enter');
    await isAt(app, '请输入手机号');
    await press(app, 'Escape');
    await isAt(app, '去登录');
    await press(app, 'Enter');
    await isAt(app, '请输入手机号');
    for (const digit of pupil.phone) await press(app, digit);
    // What the pupil has written is not thrown away.
    await press(app, 'Escape');
    const round = await tabTo(app, '请输入手机号');
    expect(round.filter(({ isInDialog }) => !isInDialog)).toEqual([]);
    expect(round.map(({ name }) => name)).toEqual(expect.arrayContaining(['密码登录', '清除', '关闭登录']));

    stops.push(...round, ...(await tabTo(app, '获取验证码')));
    await press(app, 'Enter');
    await app.person.sees('s后重试');
    await isAt(app, '请输入短信验证码');
    const { code } = school.passport.texts.at(-1)!;
    for (const guess of [code === '1111' ? '2222' : '1111', code]) {
      for (const digit of guess) await press(app, digit);
      await press(app, 'Enter');
      if (guess === code) break;
      await app.person.sees('验证码不正确');
      await app.until('!document.querySelector(".krvLogin__tip.qLog__Active")');
    }

    await app.person.sees('去上课');
    stops.push(...(await tabTo(app, '去上课')));
    expect(stops.filter(({ isSeen }) => !isSeen)).toEqual([]);
    await press(app, 'Enter');
    await homeWindow(app.client, '/classroom/');
  },
  patience * 3,
);
