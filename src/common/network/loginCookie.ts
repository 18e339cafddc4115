import { isSchool } from '@/config';
import { memoryData, MemoryKey } from '@/data';

/** The cookie text of the login, for the school's hosts alone. */
export const loginCookieFor = (url: URL): string | undefined =>
  (isSchool(url) && memoryData.get(MemoryKey.cookie)) || undefined;
