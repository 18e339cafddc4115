// @vitest-environment jsdom
import { expect, it, vi } from 'vitest';
import { scriptedPassport } from '@test/support/scriptedPassport';
import LoginPanel, { type PanelOptions } from '..';
import { settings } from '../settings';
import { isStrong, passesPhoneFilter } from './validation';

const passport = scriptedPassport();
const PHONE = '13800001234';

const part = <Part extends HTMLElement = HTMLInputElement>(mark: string) =>
  document.querySelector<Part>(`.qLog__Active [data-sdkDom=${mark}]`)!;
const tip = () => document.querySelector('.krvLogin__tip.qLog__Active')?.textContent;
const view = () => document.getElementById('krv_login')!.getAttribute('data-showPage');
const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

function fill(fields: Record<string, string>): void {
  for (const [mark, text] of Object.entries(fields)) {
    part(mark).value = text;
    part(mark).dispatchEvent(new Event('input', { bubbles: true }));
  }
}

async function press(mark: string, ms = 0): Promise<void> {
  part(mark).click();
  await pass(ms);
}

async function open(options: PanelOptions = {}, fields: Record<string, string> = { phone: PHONE }) {
  document.body.innerHTML = '<main></main>';
  const sdk = new LoginPanel({ el: 'main', sdkConfig: {}, ...options });
  await pass();
  fill(fields);
  return sdk;
}

const wants = (spamType: number) => (passport.answers.checklogin = { errNo: 0, data: { antispam: { spamType } } });

/** Lets the script that was asked for arrive, and gives the callbacks of the puzzles that it shows. */
async function puzzleArrives(): Promise<((result: object) => void)[]> {
  const shown: ((result: object) => void)[] = [];
  class Puzzle {
    constructor(_anchor: Element, _id: string, callback: (result: object) => void) {
      this.show = () => shown.push(callback);
    }
    show;
    destroy() {}
  }
  vi.stubGlobal(settings.puzzleCaptcha.constructorName, Puzzle);
  document.scripts[0].dispatchEvent(new Event('load'));
  await pass();
  return shown;
}

it('takes passwords of two kinds of characters', () => {
  const passwords = ['abcd1234', 'abcdefg_', '1234567!', 'abcdefgh', '12345678', '!_!_!_!_', 'abcd 123', 'abcd123满'];
  expect(passwords.filter(isStrong)).toEqual(passwords.slice(0, 3));
});

it.each<[string, KeyboardEventInit, boolean, string?]>([
  ['a digit', { key: '1', code: 'Digit1' }, true],
  ['a digit of the numeric pad', { key: '1', code: 'Numpad1' }, true],
  ['a French digit', { key: '1', code: 'Digit1', shiftKey: true }, true],
  ['a Lithuanian digit', { key: '1', code: 'Digit1', ctrlKey: true, altKey: true }, true],
  ['a full-width digit', { key: '１', code: 'Digit1' }, true],
  ['a digit of an input method', { key: 'Process', code: 'Digit1' }, true],
  ['a French "&"', { key: '&', code: 'Digit1' }, false],
  ['an English "!"', { key: '!', code: 'Digit1', shiftKey: true }, false],
  ['a letter', { key: 'v', code: 'KeyV' }, false],
  ['pasting', { key: 'v', code: 'KeyV', ctrlKey: true }, true],
  ['pasting with a Russian keyboard', { key: 'м', code: 'KeyV', ctrlKey: true }, true],
  ['pasting with a Dvorak keyboard', { key: 'v', code: 'Period', ctrlKey: true }, true],
  ['a twelfth digit', { key: '1', code: 'Digit1' }, false, PHONE],
  ['Backspace after eleven digits', { key: 'Backspace' }, true, PHONE],
])('of %s, the phone field takes what belongs there', (_, keys, isTaken, text = '') =>
  expect(passesPhoneFilter(new KeyboardEvent('keydown', keys), text)).toBe(isTaken),
);

/** The field's text after this was pasted at its end, or undefined if that is left to the browser. */
function paste(field: HTMLInputElement, data: string): string | undefined {
  // This document has no such command. In the browser it writes in place of what is selected.
  document.execCommand = (_command, _ui, text = '') => {
    field.setRangeText(text, field.selectionStart!, field.selectionEnd!, 'end');
    return true;
  };
  field.setSelectionRange(field.value.length, field.value.length);
  const isLeftToField = field.dispatchEvent(
    new InputEvent('beforeinput', { inputType: 'insertFromPaste', data, bubbles: true, cancelable: true }),
  );
  return isLeftToField ? undefined : field.value;
}

it.each([
  ['phone', '', ' 138 0000 1234', PHONE],
  ['phone', '', '138-0000-1234', PHONE],
  ['phone', '1399', '+86 13800001234', PHONE],
  ['phone', '', '手机号：１３８００００１２３４', PHONE],
  ['phone', '138', '0000 1234', PHONE],
  ['randToken', '1', ' 1234', '1234'],
  ['checkInput', '', 'a B 1 2', 'aB12'],
  ['phone', '', '+44 20 7946 0958', undefined],
])('the field %s with "%s" takes from "%s" what belongs there', async (mark, before, data, after) => {
  await open({}, { [mark]: before });
  expect(paste(part(mark), data)).toBe(after);
});

it('builds the listed views, and carries nothing but the phone number from one to the next', async () => {
  const changes = vi.fn();
  const sdk = await open({ viewList: ['Login', 'mLogin', 'Other'] }, { phone: PHONE, password: 'secret1' });
  expect(document.body.textContent).not.toMatch(/忘记密码|注册账号|记住密码/);
  expect(document.activeElement).toBe(part('password'));
  const tab = () => part('password').dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', cancelable: true }));
  expect([tab(), tab()]).toEqual([false, true]);
  await press('showPassword');
  expect(part('password').type).toBe('text');

  sdk.on('viewChange', changes).gotoView('mLogin');
  expect([part('phone').value, part('msgCode').disabled, part('button').disabled]).toEqual([PHONE, false, true]);
  expect(sdk.getDom().Login!.children.password!.value).toBe('');
  sdk.gotoView('Other');
  expect([view(), tip()]).toEqual(['mLogin', 'Other界面不存在，请确认']);
  sdk.gotoView('Reset');
  expect([part('password').type, tip()]).toEqual(['password', undefined]);
  expect(changes.mock.calls.flat()).toEqual([
    { to: 'mLogin', from: 'Login' },
    { to: 'Login', from: 'mLogin' },
  ]);
  await press('clearPhone');
  expect(part('phone').value).toBe('');
});

it('begins with the view that the page asks for at once', async () => {
  document.body.innerHTML = '<main></main>';
  new LoginPanel({ el: 'main' }).gotoView('Register');
  await pass();
  expect(view()).toBe('Register');
});

it('counts sixty seconds down, unless the view is left', async () => {
  const sdk = await open();
  const button = () => [part('msgCode').textContent, part('msgCode').disabled];
  await press('msgCode');
  expect([tip(), ...button()]).toEqual(['验证码已经发送', '60s后重试', true]);
  await pass(59_999);
  fill({ randToken: '1' });
  expect([tip(), ...button()]).toEqual([undefined, '1s后重试', true]);
  await pass(1);
  expect(button()).toEqual(['获取验证码', false]);
  await press('msgCode');
  sdk.gotoView('Register');
  await pass(1000);
  sdk.gotoView('mLogin');
  expect(button()).toEqual(['获取验证码', false]);
  expect(passport.sent('checklogin')).toHaveLength(2);
});

it('does nothing with the answer to a view that was left', async () => {
  const sdk = await open();
  part('msgCode').click();
  sdk.gotoView('Register');
  await pass(1000);
  expect(passport.sent('sendtoken')).toEqual([]);
  await press('msgCode');
  expect(passport.sent('sendtoken')).toMatchObject([{ tokenType: '4' }]);
});

it.each([
  [21024, 1],
  [1, 2],
  [5, 2],
])('shows the refusal %i as text, after %i requests for the code', async (errNo, count) => {
  passport.answers.sendtoken = { errNo, errstr: '<b>不行' };
  (await open()).on('message', (text, name) => `${name}: ${text}`);
  await press('msgCode', 1000);
  expect([tip(), part('msgCode').disabled]).toEqual(['mLogin: <b>不行', false]);
  await pass(10_000);
  expect(passport.sent('sendtoken')).toHaveLength(count);
});

const faults = {
  'no connection': () => Promise.reject(new TypeError('Failed to fetch')),
  'an error': () => new Response('', { status: 502 }),
  'broken JSON': () => new Response('{"errNo'),
  'no fields': {},
};

it.each([
  ['checklogin', 'Login', 'button', { password: 'secret1' }],
  ['login', 'Login', 'button', { password: 'secret1' }],
  ['checklogin', 'mLogin', 'msgCode', {}],
  ['sendtoken', 'mLogin', 'msgCode', {}],
  ['tokenlogin', 'mLogin', 'button', { randToken: '1234' }],
  ['regist', 'Register', 'button', { randToken: '1234', password: 'abcd1234', repeat: 'abcd1234' }],
])('says that %s has failed in %s, and lets the pupil try again', async (name, tabName, button, fields) => {
  await open({ tabName }, { phone: PHONE, ...fields });
  for (const [kind, fault] of Object.entries(faults)) {
    passport.answers[name] = fault;
    await press(button, 1000);
    expect([kind, tip(), part(button).disabled]).toEqual([kind, '网络异常', false]);
    await pass(2000);
  }
});

it('takes a double click for one guess, and leaves its answer in sight', async () => {
  passport.answers.login = { errNo: 21001, errstr: '不对', data: {} };
  await open({ tabName: 'Login' }, { phone: PHONE, password: 'secret1' });
  await press('button', 200);
  await press('button');
  expect([tip(), part('button').disabled, passport.sent('login').length]).toEqual(['不对', false, 1]);
});

it('asks again for a puzzle script that has not come, and wants a fresh puzzle for each request', async () => {
  wants(3);
  passport.answers.sendtoken = { errNo: 21024, errstr: '不行' };
  await open();
  await press('msgCode');
  document.scripts[0].dispatchEvent(new Event('error'));
  await pass();
  expect(tip()).toBe('网络繁忙，请稍后再试');
  await press('msgCode');
  const puzzles = await puzzleArrives();
  puzzles[0]({ ret: 0, ticket: 't', randstr: 'r' });
  await pass(1000);
  expect(passport.sent('sendtoken')).toMatchObject([{ spamType: '3', ticket: 't', randstr: 'r' }]);
  await press('msgCode');
  expect([puzzles.length, passport.sent('checklogin').length]).toEqual([2, 1]);
  puzzles[1]({ ret: 2 });
  await press('msgCode');
  expect([passport.sent('checklogin').length, passport.sent('sendtoken').length]).toEqual([2, 1]);
});

it('gives up on an image code after ten more tries, and sends what was copied from the next', async () => {
  wants(1);
  passport.answers.getvcodepic = { errNo: 40002 };
  await open();
  await press('msgCode', 10_000);
  expect([passport.sent('getvcodepic').length, tip()]).toEqual([11, '网络有问题，请稍后再尝试手动更新']);
  passport.answers.getvcodepic = { errNo: 0, data: { picUrl: 'https://a.test/p', vcodeId: 'v' } };
  await pass(1000);
  await press('msgCode');
  expect([part('check').hidden, part('randomImg').src]).toEqual([false, 'https://a.test/p']);
  await press('msgCode');
  expect(tip()).toBe('图形验证码为空哦');
  fill({ checkInput: 'ab12' });
  await press('msgCode');
  expect(passport.sent('sendtoken')).toMatchObject([{ spamType: '1', vcode: 'ab12', vcodeId: 'v' }]);
});

it("sends the ticket of the page's widget", async () => {
  wants(2);
  vi.stubGlobal('capInit', (_: Element, { callback }: { callback: (result: object) => void }) => {
    setTimeout(callback, 5, { ret: 0, ticket: 't' });
  });
  await open();
  await press('msgCode', 5);
  expect(passport.sent('sendtoken')).toMatchObject([{ spamType: '2', ticket: 't' }]);
});

it.each([
  ['abcdefgh', 'abcdefgh', '密码需要包含字母、数字或者符号至少两种', 0],
  ['abcd1234', 'abcd1235', '两次密码不一致', 0],
  ['abcd123', 'abcd123', '密码长度不正确，请输入正确的密码', 0],
  ['abcd1234', 'abcd1234', '注册成功', 1],
])('answers a registration with %s and %s by "%s"', async (password, repeat, text, count) => {
  await open({ tabName: 'Register' }, { phone: PHONE, randToken: '1234', password, repeat });
  await press('button');
  expect([tip(), passport.sent('regist').length]).toEqual([text, count]);
});

it('signs in at the fourth character where it is told to, and out again', async () => {
  await open({ autoLogin: true }, { phone: PHONE, randToken: '1234' });
  await pass();
  expect(view()).toBe('Logout');
  document.querySelector<HTMLElement>('[data-command=logout]')!.click();
  await pass();
  expect(view()).toBe('mLogin');
});

it('takes Enter for a press of the button, once all fields are filled', async () => {
  await open();
  const enter = () => part('randToken').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  fill({ randToken: '123' });
  enter();
  await pass();
  expect(view()).toBe('mLogin');
  fill({ randToken: '1234' });
  enter();
  await pass();
  expect([view(), passport.sent('tokenlogin').length]).toEqual(['Logout', 1]);
});

it('is busy while a password is checked, and leaves the keys where the pupil goes on', async () => {
  let answer = (_: Response): void => undefined;
  passport.answers.login = () => new Promise((done) => (answer = done));
  await open({ tabName: 'Login' }, { phone: PHONE, password: 'secret1' });
  const enter = () => part('password').dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  enter();
  await pass(1000);
  fill({ password: 'secret2' });
  enter();
  await pass();
  expect([part('button').className, part('button').disabled]).toEqual(['krvLogin__submit disable', true]);
  answer(new Response('{"errNo":21001,"errstr":"不对"}'));
  await pass();
  expect([part('button').className, part('button').disabled]).toEqual(['krvLogin__submit', false]);
  expect([document.activeElement, passport.sent('login').length]).toEqual([part('password'), 1]);

  passport.answers.tokenlogin = { errNo: 21004, errstr: '验证码不对' };
  await open({}, { phone: PHONE, randToken: '1234' });
  await press('button');
  const field = part('randToken');
  expect([document.activeElement, field.selectionStart, field.selectionEnd]).toEqual([field, 0, 4]);
});

it('remembers the account, never the password, while the box is ticked', async () => {
  const options = { remember: false, tabName: 'Login' };
  await open(options, { phone: PHONE, password: 'secret1' });
  await press('remember');
  await press('button', 1000);
  expect({ ...localStorage }).toEqual({ 'qLog__remember-sign': 'true', 'qLog__remember-acc': PHONE });
  await open(options, { password: 'secret1' });
  expect([part('phone').value, part('remember').checked]).toEqual([PHONE, true]);
  await press('remember');
  await press('button');
  expect({ ...localStorage }).toEqual({ 'qLog__remember-sign': 'false' });
});
