import { Port } from '@/utils/port';

/** Name of the cookie by which the school's services know the pupil. */
export const LOGIN_COOKIE = 'RAVOZO';

/** Whether a "Set-Cookie" header sets or ends the login. */
export const isLoginLine = (line: string): boolean => line.startsWith(`${LOGIN_COOKIE}=`);

/** Hears of every answer that sets or ends the login, if its request has carried the login in its cookie `sent`. */
export const loginHolder = new Port<{
  answered(url: URL, setCookie: readonly string[], sent: string): Promise<void>;
}>('login');
