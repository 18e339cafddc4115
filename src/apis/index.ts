import { runtimeConfig } from '@/config/runtimeConfig';
import type { PublicHosts, ServiceHosts } from '@/config/runtimeTypes';

// Addresses of the services. Schemes and paths are fixed, and the installation's settings can change the hosts.

export const serviceHosts: Readonly<ServiceHosts> = {
  upload: 'upload.korvani.test',
  crash: 'crash.korvani.test',
  notice: 'notice.korvani.test',
  apm: 'apm.korvani.test',
  statistics: 'stat.korvani.test',
  remoteConfig: 'config.korvani.test',
  teachingConfig: 'teachconf.korvani.test',
  realTime: 'realtime.korvani.test',
  realTimeDev: 'realtime-dev.korvani.test:8100',
  dataCentreTx: 'lcs-tx.korvani.test',
  dataCentreAli: 'lcs-ali.korvani.test',
  main: 'www.korvani.test',
  passport: 'passport.korvani.test',
  teaching: 'course.korvani.test',
  teaching2: 'course2.korvani.test',
  testStore: 's3test.korvani.test',
  objectConfig: 'object.korvani.test',
  objectConfigTest: 'object-test.korvani.test',
  staticStore: 'store.korvani.test',
  delivery: 'static.korvani.test',
  management: 'manage.korvani.test',
  streamMedia: 'stream.korvani.test',
  ...runtimeConfig.serviceHosts,
};

const publicHosts: Readonly<PublicHosts> = {
  ipLookup: 'ip-lookup.test',
  ipLocation: 'ip-location.test',
  searchPortal: 'search-portal.test',
  directoryPortal: 'directory-portal.test',
  ...runtimeConfig.publicHosts,
};

export const UPLOAD = `https://${serviceHosts.upload}/uploader/v1/upload`;
export const CRASH = `https://${serviceHosts.upload}/uploader/v1/crash`;
export const CRASH_COLLECTION = `https://${serviceHosts.crash}`;
export const BATCH = `https://${serviceHosts.notice}/api/frontend/log/batch`;
export const trackingUrl = BATCH;
/** The path is in the APM client's setting. */
export const APM_ORIGIN = `https://${serviceHosts.apm}`;
export const STATLOG = `http://${serviceHosts.statistics}/statlogtj/orvo`;

/** Configuration objects, of the school and of its test environment. */
export const SARROW = `https://${serviceHosts.objectConfig}/sarrow/object/get`;
export const SARROW_TEST = `https://${serviceHosts.objectConfigTest}/sarrow/object/get`;

/** Requests for the cloud rules add their own paths. */
export const NET = `https://${serviceHosts.teachingConfig}`;

// Long connection: mark points, and the data centres as origins and as bare host names.
export const LCS_MARK_UPLOAD_SERVER = `https://${serviceHosts.realTime}/dusk-lantern/v2/scs`;
// @offered: the next two.
export const TX = `https://${serviceHosts.dataCentreTx}/`;
export const ALI = `https://${serviceHosts.dataCentreAli}/`;
export const LCS_TX = serviceHosts.dataCentreTx;
export const LCS_ALI = serviceHosts.dataCentreAli;

// Sites of the school
export const KRV = `https://${serviceHosts.main}`;
export const PASSPORT = `https://${serviceHosts.passport}`;
export const JX = `https://${serviceHosts.teaching}`;
/** @offered */
export const JX2 = `https://${serviceHosts.teaching2}`;
export const STATIC_STORE = `https://${serviceHosts.staticStore}`;
export const DELIVERY = `https://${serviceHosts.delivery}`;
export const MANAGEMENT = `https://${serviceHosts.management}`;
export const STREAM_MEDIA = `https://${serviceHosts.streamMedia}`;

// Public services
export const IPTOOL = `https://${publicHosts.ipLookup}`;
/** @offered */
export const IP_LOCATION = `https://${publicHosts.ipLocation}/json/`;
export const SEARCH_PORTAL = `https://${publicHosts.searchPortal}`;
export const DIRECTORY_PORTAL = `https://${publicHosts.directoryPortal}`;

/** Time servers, with their port if it is not the usual one. */
export const NTP_SERVERS: readonly string[] = runtimeConfig.ntpServers ?? [
  'time.institute.test',
  'ntp.university.test',
  'time-a.institute.test',
  'time-b.institute.test',
  'clock.frequency-division.test',
  'time.institute-university.test',
];
