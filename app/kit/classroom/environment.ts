// Where this page runs, and which page of the class it is.
import { write } from './log';
import { settings } from './settings';

const hostIsOneOf = (domains: string[]): boolean => domains.some((domain) => location.host.includes(domain));

export const isLocalHost = (): boolean => !hostIsOneOf(settings.schoolDomains);
export const isLocalClientPage = (): boolean => isLocalHost() && navigator.userAgent.includes('s_kyform_vc');
export const isTestDomain = (): boolean => hostIsOneOf(settings.testDomains);

export const isPage = (name: 'room' | 'enter'): boolean =>
  location.pathname.includes(`${isLocalClientPage() ? '/' : 'mix-room-live/'}${name}`);

const pageTest = (name: 'room' | 'enter') => (): boolean => {
  const isIt = isPage(name);
  write(`当前页是 ${name} 么`, isIt ? name : '');
  return isIt;
};

export const isRoomPage = pageTest('room');
export const isEnterPage = pageTest('enter');
