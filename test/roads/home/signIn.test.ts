// Signing in and out in the home application, with the school's login service.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { beforeAll, beforeEach, expect, it } from 'vitest';
import { startSchool } from '@school/server';
import { formFields } from '@school/services/form';
import { pupil } from '@school/world';
import { localFolder, logsOf, openWindow, schoolOfFile } from '@test/support/home';
import { type HomeApp, startHomeApp } from './homeApp';

const school = await schoolOfFile(startSchool);
let app: HomeApp;

beforeAll(async () => {
  app = await startHomeApp(school, { signedIn: false });
});

beforeEach(async () => {
  await app.run('KCefClient.invokeMethod("LogOut", {}); localStorage.removeItem("is_login")');
  await app.reload('/study-center');
  await app.person.sees('你还没有登录哦～');
  await app.person.clicks('去登录');
});

const sent = (operation: string) => school.requests.filter(({ path }) => path === `/session/pc/${operation}`);
const lastForm = (operation: string) => formFields(sent(operation).at(-1)!);
const press = (name: string) => app.person.clicks({ role: 'button', name });

/** Waits, since the SDK treats a request as a double click if the last one of its kind is less than a second old. */
const breathe = () =>
  pause(Math.max(0, ...school.requests.filter(isOperation).map(({ time }) => time + 1000 - Date.now())));
const isOperation = ({ path }: { path: string }) => /^\/session\/pc\/(checklogin|login|logout)$/.test(path);

/** Waits until the puzzle can be solved, and returns the middle of a part of it. */
const inPuzzle = (selector: string) =>
  app.until<{ x: number; y: number }>(`(() => {
    const part = document.querySelector('puzzle-captcha').shadowRoot.querySelector('[aria-busy=false] ${selector}');
    const { x, y, width, height } = part.getBoundingClientRect();
    return { x: x + width / 2, y: y + height / 2 };
  })()`);

async function dragPiece(beside = 0): Promise<void> {
  const { x, y } = await inPuzzle('.piece');
  await app.client.do('mouse', { window: app.window, x, y, type: 'down' });
  await app.client.do('mouse', {
    window: app.window,
    x: x + school.passport.puzzles.lastGap + beside,
    y,
    type: 'drop',
  });
}

async function typeCode(): Promise<void> {
  await app.person.sees('s后重试');
  await app.person.types('请输入短信验证码', school.passport.texts.at(-1)!.code);
}

async function retypePassword(password: string): Promise<void> {
  await app.run('document.querySelector(".qLog__Active [data-sdkDom=password]").value = ""');
  await app.person.types('请输入密码', password);
  await breathe();
}

async function isSignedIn(uid: number): Promise<string> {
  await expect.poll(() => app.journal('Login')).toHaveLength(2);
  const calls = await app.journal('Login');
  expect(calls).toEqual([
    ['Login', uid, `${uid}`, ''],
    ['Login', uid, `${uid}`, expect.stringMatching(`^${uid}\\.\\w{32}$`)],
  ]);
  expect(await app.person.reads()).not.toMatch(/每天进步|你还没有登录/);
  return calls[1][3] as string;
}

it('signs in by a code, at both domains; an expired session signs the pupil out without a message', async () => {
  await app.person.clicks({ role: 'textbox', name: '请输入手机号' });
  await app.client.type(app.page, '１３８００００１２３４');
  await press('获取验证码');
  await typeCode();
  expect(lastForm('sendtoken')).toMatchObject({ tokenType: '6', os: 'stuwin', appId: 'velkinora' });
  expect(sent('sendtoken')[0].host).toBe('passport.korvani.test');
  expect(school.passport.texts.at(-1)!.phone).toBe(pupil.phone);
  await app.person.clicks('下次自动登录');
  await press('登录');

  const cookie = await isSignedIn(pupil.uid);
  const storage = await app.storage();
  expect(storage).toMatchObject({ is_login: 'true', auto_login: 'false' });
  expect(JSON.parse(storage.win_student_userInfo)).toMatchObject({ uid: pupil.uid, uname: pupil.nickname });
  const other = await openWindow(app.client, school.url('velkina', '/probe'));
  await app.client.do('close', { window: other.id });
  expect((await school.waitFor('/frontcourse/pc/student/userinfodetail')).headers.cookie).toContain(cookie);
  expect((await school.waitFor('/probe')).headers.cookie).toContain(cookie);

  await breathe();
  school.requests.length = 0;
  await app.emptyJournal();
  const renew = school.answer(/\/(frontcourse|study|teach\w+)\//, { body: { errNo: 3, errstr: '未登录' } });
  await app.person.clicks('刷新页面');
  await app.person.sees('你还没有登录哦～');
  renew();
  expect(sent('logout')).toHaveLength(1);
  expect(await app.journal('LogOut')).toHaveLength(1);
  expect(Object.keys(await app.storage()).filter((key) => /^is_login|userInfo/.test(key))).toEqual([]);
  expect(await app.person.reads()).not.toMatch(/重新登录|每天进步/);

  expect(logsOf(app.client)).toContain('loginSDK updateMessage');
  expect(logsOf(app.client)).not.toMatch(new RegExp(`${cookie}|${pupil.phone}`));
});

it('gives other sites no access as the pupil, whom the offline page knows until signing out', async () => {
  await press('密码登录');
  await app.person.types('请输入手机号', pupil.phone);
  await retypePassword(pupil.password);
  await press('登录');
  await isSignedIn(pupil.uid);

  const record = school.url('velkina', '/frontcourse/pc/student/userinfodetail');
  const read = `fetch('${record}', { credentials: 'include' }).then((answer) => answer.text())`;
  school.answer('/stranger', {
    body: `<script>${read}.then((body) => fetch('/told', { method: 'POST', body }))</script>`,
  });
  await app.run(
    `void document.body.insertAdjacentHTML('beforeend', '<iframe hidden src="${school.url('elsewhere', '/stranger')}">')`,
  );
  expect((await school.waitFor('/told')).body.toString()).toContain('未登录');
  expect(await app.run(read)).toContain(pupil.name);

  // The offline page would get this at a start without a network.
  const savedPupil = async (): Promise<unknown> => {
    const file = await readFile(join(localFolder(app.client), 'cache/krvLocalStorage.json'), 'utf8');
    const [entries] = JSON.parse(file) as { key: string; val: string }[][];
    return JSON.parse(entries.find(({ key }) => key === 'win_student_userInfo')?.val ?? 'null');
  };
  await expect.poll(savedPupil).toMatchObject({ isLogin: true, uid: pupil.uid });
  await app.push('/my');
  await press('退出登录');
  await breathe();
  await app.person.clicks('确认');
  await expect.poll(savedPupil).toBeNull();
});

it('asks for the puzzle after a wrong password, and after more of them for the ID card', async () => {
  await press('密码登录');
  await app.person.types('请输入手机号', pupil.phone);
  await app.person.types('请输入密码', 'guess123');
  await app.client.press(app.page, 'Enter');
  await app.person.sees('密码输入错误');
  expect(await app.person.reads()).not.toMatch(/请重新输入|忘记密码/);

  await breathe();
  await press('登录');
  const cross = await inPuzzle('.close');
  await app.client.click(app.window, cross.x, cross.y);
  await breathe();
  await press('登录');
  await dragPiece(-30);
  await app.until('document.querySelector("puzzle-captcha").shadowRoot.textContent.includes("差一点点")');
  expect(sent('login')).toHaveLength(1);

  const tryAgain = async (answered: string) => {
    const before = sent('login').length;
    await dragPiece(3);
    await app.client.waitFor(() => sent('login').length > before);
    if (answered) await app.person.sees(answered);
    await breathe();
  };
  await tryAgain('密码输入错误');
  await press('登录');
  await tryAgain('密码输入错误');
  await retypePassword(pupil.password);
  await press('登录');
  await tryAgain('请输入身份证后六位');
  await app.person.types('请输入身份证后六位', pupil.idCardTail);
  await press('登录');
  await dragPiece();

  await isSignedIn(pupil.uid);
  expect(Object.keys(lastForm('login'))).toEqual(expect.arrayContaining(['ticket', 'randstr', 'spamType', 'cardid']));
  expect(sent('login').at(-1)!.body.toString()).not.toMatch(`${pupil.password}|=${pupil.idCardTail}|${pupil.phone}`);
});

it('registers a newcomer, who forgets the password and sets another', async () => {
  await press('注册账号');
  await app.person.types('请输入手机号', '13900005678');
  await press('获取验证码');
  await dragPiece();
  await typeCode();
  await app.person.types('密码（8-14位字母、数字或符号组合）', 'first123');
  await app.person.types('重复输入密码', 'first123');
  await press('注册');
  await isSignedIn(5678);

  await app.run('KCefClient.invokeMethod("LogOut", {}); localStorage.removeItem("is_login")');
  await app.reload('/study-center');
  await app.person.clicks('去登录');
  await press('忘记密码');
  await app.person.types('请输入手机号', '13900005678');
  await press('获取验证码');
  await typeCode();
  await app.person.types('新密码（8-14位字母、数字或符号组合）', 'second456');
  await app.person.types('重复输入新密码', 'second456');
  await press('重置密码');
  await app.person.sees('密码修改成功');
  await app.person.types('请输入密码', 'second456');
  await press('登录');
  await isSignedIn(5678);
});
