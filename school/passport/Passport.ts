// The accounts and their rules. After a wrong guess, or without an account, a pupil must solve a puzzle first. After three
// wrong passwords the end of the ID card's number is needed, too. New accounts last as long as the school runs.
import { createHash, randomInt } from 'node:crypto';
import { brother, pupil } from '../world';
import { Puzzles } from './Puzzles';
import { Tickets } from './Tickets';

/** The fields of a request, with the phone number decoded. */
export type Form = Partial<Record<string, string>> & { phone: string };

export class Refusal extends Error {
  constructor(
    readonly errNo: number,
    errstr: string,
  ) {
    super(errstr);
  }
}

export interface TextMessage {
  phone: string;
  code: string;
}

const PUZZLE = 3;
const purposes = { register: '4', reset: '5', login: '6' };

const digest = (text: string): string => createHash('sha256').update(text).digest('hex');
/** The form in which pages send passwords and the ends of ID card numbers. */
const transformed = (text: string): string => digest(digest(text));

export class Passport {
  /** The codes that were sent, the latest last. */
  readonly texts: TextMessage[] = [];
  readonly puzzles = new Puzzles();
  private readonly accounts = new Map<string, { password?: string; cardid?: string }>(
    [pupil, brother].map(({ phone, password, idCardTail }) => [
      phone,
      { password: transformed(password), cardid: transformed(idCardTail) },
    ]),
  );
  private readonly wrongGuesses = new Map<string, number>();
  private readonly codes = new Tickets<string>();

  constructor(private readonly onText?: (text: TextMessage) => void) {}

  spamTypeOf(phone: string): number {
    return this.wrongGuesses.has(phone) || !this.accounts.has(phone) ? PUZZLE : 0;
  }

  sendCode(form: Form): void {
    const { phone, tokenType = '' } = form;
    if (!Object.values(purposes).includes(tokenType)) throw new Refusal(2, '参数错误');
    if (tokenType === purposes.register && this.accounts.has(phone))
      throw new Refusal(21023, '该手机号已注册，请直接登录');
    if (tokenType === purposes.reset && !this.accounts.has(phone)) throw new Refusal(21024, '该手机号还没有注册');
    this.checkPuzzle(form);
    const text = { phone, code: String(randomInt(1000, 10_000)) };
    this.codes.issue(text.code, `${phone} ${tokenType}`);
    this.texts.push(text);
    this.onText?.(text);
  }

  /** A phone number that the school does not know gets an account. */
  loginByCode(form: Form): void {
    this.checkCode(form, purposes.login);
    if (!this.accounts.has(form.phone)) this.accounts.set(form.phone, {});
  }

  loginByPassword(form: Form): void {
    this.checkPuzzle(form);
    const account = this.accounts.get(form.phone);
    if (!account) throw new Refusal(21024, '该手机号还没有注册');
    if (account.cardid && (this.wrongGuesses.get(form.phone) ?? 0) >= 3 && form.cardid !== account.cardid) {
      throw new Refusal(910001, '为了账号安全，请输入身份证后六位');
    }
    this.judge(form.phone, !!form.password && form.password === account.password, '密码输入错误，请重新输入');
  }

  setPassword(form: Form, purpose: 'register' | 'reset'): void {
    if (!/^[\da-f]{64}$/.test(form.password ?? '')) throw new Refusal(2, '参数错误');
    this.checkCode(form, purposes[purpose]);
    this.accounts.set(form.phone, { ...this.accounts.get(form.phone), password: form.password });
  }

  private checkPuzzle({ phone, spamType, ticket, randstr }: Form): void {
    if (!this.spamTypeOf(phone)) return;
    if (Number(spamType) !== PUZZLE || !this.puzzles.redeem(ticket, randstr)) throw new Refusal(1, '请先完成安全验证');
  }

  private checkCode({ phone, randToken }: Form, purpose: string): void {
    const name = `${phone} ${purpose}`;
    const code = this.codes.take(name);
    // The code stays valid after a typing error, but not after many wrong guesses.
    if (code && code !== randToken && (this.wrongGuesses.get(phone) ?? 0) < 5) this.codes.issue(code, name);
    this.judge(phone, !!code && code === randToken, '验证码不正确或已过期');
  }

  private judge(phone: string, isRight: boolean, complaint: string): void {
    if (isRight) return void this.wrongGuesses.delete(phone);
    this.wrongGuesses.set(phone, (this.wrongGuesses.get(phone) ?? 0) + 1);
    throw new Refusal(21001, complaint);
  }
}
