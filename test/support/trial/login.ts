// The login of the trial page. It accepts every phone number.
import type { Answerer } from '@school/answers';
import { formFields } from '@school/services/form';
import { loginHeader, newLogin, pupilOf, uidOf } from '@school/services/passport';

const user = (uid: number) => ({ errNo: 0, data: { uid, name: `同学${String(uid).slice(-4)}` } });

export const trialLogin: Record<string, Answerer> = {
  '/passport/login'(request) {
    const { phone = '' } = formFields(request);
    if (!/^1\d{10}$/.test(phone)) return { body: { errNo: 1, errMsg: '请输入 11 位手机号' } };
    return { body: user(uidOf(phone)), headers: loginHeader(request, newLogin(uidOf(phone))) };
  },
  '/passport/user': (request) => ({ body: pupilOf(request) ? user(pupilOf(request)) : { errNo: 3, errMsg: '未登录' } }),
  '/passport/logout': (request) => ({ body: { errNo: 0, data: {} }, headers: loginHeader(request, '') }),
};
