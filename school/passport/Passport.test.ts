import { expect, it } from 'vitest';
import { pupil } from '../world';
import { Passport } from './Passport';

const { phone } = pupil;

function solved({ puzzles }: Passport) {
  const { id } = puzzles.pose();
  return { spamType: '3', ...puzzles.solve(id, puzzles.lastGap) };
}

it('takes a code once, and only for its purpose', () => {
  const passport = new Passport();
  passport.sendCode({ phone, tokenType: '6' });
  const form = { phone, randToken: passport.texts[0].code, password: 'a'.repeat(64) };
  expect(() => passport.setPassword(form, 'reset')).toThrow('验证码不正确');
  expect(() => passport.loginByCode({ phone, randToken: '0000' })).toThrow('验证码不正确');
  passport.loginByCode(form);
  expect(() => passport.loginByCode(form)).toThrow('验证码不正确');
});

it('gives a puzzle one try and its ticket one use', () => {
  const passport = new Passport();
  const { id } = passport.puzzles.pose();
  expect([NaN, passport.puzzles.lastGap].map((left) => passport.puzzles.solve(id, left))).toEqual([
    undefined,
    undefined,
  ]);
  const form = { phone: '13900000000', tokenType: '4' };
  const pass = solved(passport);
  for (const forged of [{}, { ...solved(passport), randstr: 'mine' }]) {
    expect(() => passport.sendCode({ ...form, ...forged })).toThrow('安全验证');
  }
  passport.sendCode({ ...form, ...pass });
  expect(() => passport.sendCode({ ...form, ...pass })).toThrow('安全验证');
});
