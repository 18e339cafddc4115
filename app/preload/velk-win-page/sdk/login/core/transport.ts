// The ways out of the page: form posts to the passport, scripts, and leaving for another address.
import { withNumbers } from '@/enum/answers';
import { settings } from '../settings';
import type { Fields, PassportAnswer } from './types';
import { formsParams, trusted } from './utils';

/** A second request to one address within this time is taken for a double click. */
export const REPEAT_MS = 1000;
export const TIMEOUT_MS = 10_000;
const JSONP_MS = 3000;
/** The refusal that takes the page to the code check. */
export const CODE_CHECK = 9999;
export const NETWORK_FAULT = '网络异常';

const lastSentAt = new Map<string, number>();
let jsonpCounter = Date.now();

export const page = { go: (address: string): void => location.assign(address) };

/** A clock that was set back must not lock the pupil out until it has caught up. */
export const isRepeat = (time: number, last = -Infinity): boolean => Math.abs(time - last) < REPEAT_MS;

/** Returns the answer. After a failed exchange it returns the status, or -1 if there is none. */
export async function passportRequest(address: string, body: Fields): Promise<PassportAnswer | number> {
  if (typeof body._t_ === 'number') {
    if (isRepeat(body._t_, lastSentAt.get(address))) return -1;
    lastSentAt.set(address, body._t_);
  }
  let status = -1;
  let answer: PassportAnswer | null;
  try {
    const response = await fetch(`${address}?ajax`, {
      method: 'POST',
      credentials: 'include',
      headers: { 'content-type': 'application/x-www-form-urlencoded' },
      body: formsParams(body),
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    status = response.status;
    answer = withNumbers(JSON.parse((await response.text()) || '{}') as PassportAnswer | null);
  } catch {
    return status;
  }
  if (status !== 200 || !answer || typeof answer !== 'object') return status;
  if (answer.errNo === CODE_CHECK) {
    answer.errstr = '';
    page.go((trusted(answer.data?.url)?.href ?? settings.codeCheckPage) + encodeURIComponent(location.href));
  }
  return answer;
}

function addScript(src: string): HTMLScriptElement {
  return document.body.appendChild(Object.assign(document.createElement('script'), { src, async: true }));
}

/** Returns whether the script has run. */
export function loadScript(src: string): Promise<boolean> {
  const script = addScript(src);
  return new Promise((done) => {
    const end = (hasRun: boolean) => {
      clearTimeout(timer);
      script.remove();
      done(hasRun);
    };
    const timer = setTimeout(end, TIMEOUT_MS, false);
    script.onload = () => end(true);
    script.onerror = () => end(false);
  });
}

/** Never rejects. The global function stays, since the script may still arrive after the time-out. */
export function jsonpGet(address: string, record: Fields): Promise<void> {
  const callback = `callback${jsonpCounter++}`;
  return new Promise((done) => {
    const script = addScript(
      `${address}${address.indexOf('?') > 0 ? '&' : '?'}${formsParams({ ...record, callback })}`,
    );
    const end = () => {
      clearTimeout(timer);
      script.remove();
      done();
    };
    const timer = setTimeout(end, JSONP_MS);
    script.onerror = end;
    Object.assign(window, { [callback]: end });
  });
}
