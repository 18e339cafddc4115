import { CORE_DOMAIN, KRV, runtimeConfig, serviceHosts } from '@/config';

// Hosts that only the clients here ask. Each is a setting: the runtime file names another under `serviceHosts`.

const hosts = {
  objectConfig: 'object.korvani.test',
  objectConfigTest: 'object-test.korvani.test',
  /** The maker's static object storage. */
  staticStore: 'store.korvani.test',
  /** Content delivery. */
  delivery: 'static.korvani.test',
  /** Management of the teaching. */
  management: 'manage.korvani.test',
  ...(runtimeConfig.serviceHosts as Partial<Record<string, string>> | undefined),
};

export const SARROW = `https://${hosts.objectConfig}`;
export const SARROW_TEST = `https://${hosts.objectConfigTest}`;
export const STATIC_STORE = `https://${hosts.staticStore}`;
export const DELIVERY = `https://${hosts.delivery}`;
export const MANAGEMENT = `https://${hosts.management}`;
export const UPLOAD_HOST = `https://${serviceHosts.upload}`;
export const MAIN_SITE = KRV;

/** The domain for which the school's cookies are kept. */
export const cookieDomain = (): string => `.${new URL(CORE_DOMAIN[0]).hostname}`;

/** In the name of a host it stands for the school's test environment. */
export const TEST_DOMAIN = 'tallyhelm';
