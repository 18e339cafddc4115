import { isOnDomain } from '@/hybrid/sharedIPC/schoolDomains';
import { schoolDomains } from '../../settings';
import type { Fields } from './types';

export const userAgent = (): string => globalThis.navigator?.userAgent ?? '';

export function detectPlat(): 'node' | 'xcx' | 'wap' | 'pc' {
  const agent = userAgent();
  if (!agent) return 'node';
  if ('__wxjs_environment' in globalThis) return 'xcx';
  const isTablet = /iPad|PlayBook/.test(agent) || (agent.includes('Firefox') && agent.includes('Tablet'));
  return agent.includes('Android') || (agent.includes('iPhone') && !isTablet) ? 'wap' : 'pc';
}

export const plat = detectPlat();

const devices = { android: /Android|Adr/, ipad: /.iPad/, iphone: /.iPhone/, windows: /.Windows/, mac: /.Mac/ };

export const getUA = (): string => Object.entries(devices).find(([, mark]) => mark.test(userAgent()))?.[0] ?? 'others';

export function parameterOf(query: string, name: string): string | undefined {
  const pair = query.split('&').find((one) => one.startsWith(`${name}=`));
  // Links of the school's older pages write "%u4E2D".
  return pair && unescape(pair.slice(name.length + 1));
}

export const getQuery = (name: string): string | undefined =>
  plat === 'xcx' || plat === 'node' ? undefined : parameterOf(location.search.slice(1), name);

/** Lays the record over the base. Keys that the guard names are taken only with the guard's value. */
export function assign(base: Fields, record: Fields, guard: Fields = {}): Fields {
  const isTaken = ([key, value]: [string, unknown]) =>
    !Object.hasOwn(guard, key) || (guard[key] && guard[key] === value);
  return {
    ...(JSON.parse(JSON.stringify(base)) as Fields),
    ...Object.fromEntries(Object.entries(record).filter(isTaken)),
  };
}

export const getType = (value: unknown): string => Object.prototype.toString.call(value).slice(8, -1);

/** Keys and values are escaped, so that nothing a pupil types or a link carries can add a field. */
export function formsParams(record: Fields): string {
  const textOf = (value: unknown) => (getType(value) === 'Object' ? formsParams(value as Fields) : String(value));
  return new URLSearchParams(
    Object.entries(record).map(([key, value]) => [key, value ? textOf(value) : '']),
  ).toString();
}

/** Chinese keyboards type full-width digits. */
export const ToNumber = (text: string): string =>
  text.replace(/[\uff01-\uff5e]/g, (wide) => String.fromCharCode(wide.charCodeAt(0) - 0xfee0)).replace(/\u3000/g, ' ');

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}

export const isOfSchool = (address: string): boolean => isOnDomain(address, schoolDomains);

/** Returns the address if it is a secure one of the school or of the page's own host. */
export function trusted(address: unknown): URL | undefined {
  if (typeof address !== 'string' || !address || !URL.canParse(address, location.href)) return undefined;
  const url = new URL(address, location.href);
  return isOfSchool(url.href) || (url.protocol === 'https:' && url.host === location.host) ? url : undefined;
}

export const loginUtils = { plat, getQuery, assign, getType, formsParams, getUA, ToNumber };
