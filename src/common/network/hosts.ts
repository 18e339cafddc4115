import { CORE_DOMAIN } from '@/config';

/** The domain for which the school's cookies are kept. */
export const cookieDomain = (): string => `.${new URL(CORE_DOMAIN[0]).hostname}`;

/** In the name of a host it stands for the school's test environment. */
export const TEST_DOMAIN = 'tallyhelm';
