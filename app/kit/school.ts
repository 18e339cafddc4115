// Whether an address or the page itself belongs to the school. Hosts are compared as the client compares them.
import { isOnDomain } from '@/hybrid/sharedIPC/schoolDomains';
import { settings } from './settings';

/** Only https addresses count: anybody on the pupil's network can answer for a plain http one. */
export const isSchoolAddress = (url: string): boolean => isOnDomain(url, settings.schoolDomains);

/** Looks at the page's host only, so pages that were loaded over http count too. */
export const isSchoolPage = (): boolean => isSchoolAddress(`https://${location.host}`);
