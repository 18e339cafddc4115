// Where this page runs, and which page of the class it is.
import { isSchoolPage } from '../school';
import { write } from './log';
import { settings } from './settings';

export const isLocalHost = (): boolean => !isSchoolPage();
export const isLocalClientPage = (): boolean => isLocalHost() && navigator.userAgent.includes('s_kyform_vc');

/** Many test hosts join their name to the domain with a hyphen: "course-docker.korvani.test". */
export const isTestDomain = (): boolean =>
  isSchoolPage() && settings.testDomains.some((domain) => location.hostname.endsWith(domain));

export const isPage = (name: 'room' | 'enter'): boolean =>
  location.pathname.includes(`${isLocalClientPage() ? '/' : 'mix-room-live/'}${name}`);

const pageTest = (name: 'room' | 'enter') => (): boolean => {
  const isIt = isPage(name);
  write(`当前页是 ${name} 么`, isIt ? name : '');
  return isIt;
};

export const isRoomPage = pageTest('room');
export const isEnterPage = pageTest('enter');
