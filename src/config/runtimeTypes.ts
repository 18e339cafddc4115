import type { Size } from '@/shell';

/** The configuration tool writes 1 or 0. Readers only test whether the value is truthy. */
export type Flag = number | boolean;

/** Hosts of the school's services, each with its port if that is not the usual one. */
export interface ServiceHosts {
  upload: string;
  /** Analysis of crashes. Crash records contain this host. */
  crash: string;
  notice: string;
  /** Measuring points. */
  apm: string;
  statistics: string;
  remoteConfig: string;
  teachingConfig: string;
  realTime: string;
  realTimeDev: string;
  dataCentreTx: string;
  dataCentreAli: string;
  main: string;
  /** Where pupils sign in and out. */
  passport: string;
  teaching: string;
  teaching2: string;
  testStore: string;
  objectConfig: string;
  objectConfigTest: string;
  /** Static files in the object storage. */
  staticStore: string;
  /** Static files in the content delivery. */
  delivery: string;
  /** Management of the teaching. */
  management: string;
  /** Stream media, if no cloud rule names a server. */
  streamMedia: string;
}

/** Hosts of services that do not belong to the school. */
export interface PublicHosts {
  ipLookup: string;
  ipLocation: string;
  searchPortal: string;
  directoryPortal: string;
}

/** The runtime file. Pages get this record as it is. */
export interface RuntimeConfig {
  /** Name of the product's folders, and of its entries in the registry. */
  appName: string;
  appId: string;
  appOs: string;
  appVersion: string;
  appVersionCode: string | number;
  appTitle: string;
  /** Name of the executable without ".exe". */
  appExeName: string;
  /** The client's own URL scheme. */
  appUrlScheme: string;
  /** Base address of the school's main web host. */
  appHost: string;
  /** The online before-class page: an address, or a path under `appHost`. */
  appMainHome: string;

  // Below the static folder
  icon: string;
  appLaunchUrl: string;
  winError: string;
  appOfflineMainHome: string;
  offlineRoom: string;
  /** Folder with the local playback pages. */
  offlineSanliveRoom: string;
  goClassroomloading: string;
  goClassroomloadingVelk: string;
  crashData: string;
  update: string;

  appLaunchColor?: string;
  launchWindowSize?: Size;

  // Developer switches
  opendev?: Flag;
  openBVDevTool?: Flag;
  crashView?: Flag;
  /** Test environment. */
  tips?: Flag;
  /** Only 1 turns it on. */
  logLevelOpenAll?: number | string;

  // Media
  streamDomain?: string;
  disableEncryplog?: Flag;
  disableNewPlayerCache?: Flag;
  enable_mixroom_ai?: Flag;
  mixroom_ai_path?: string;

  disable_zuzevoz_optimize_gray?: Flag;
  /** Settings that replace the defaults of downloads in class. */
  lectureDownload?: Record<string, unknown>;
  clearSystemCache?: Flag;

  /** Milliseconds between performance records, and between measurements of a room. 0 turns them off. */
  performanceUpload?: { detetime?: number; bwbvtime?: number };
  /** Address of the service that takes the figures of all processes, if there is one. */
  performanceUrl?: string;

  /** Module packages */
  talvikUrl?: string;
  talvikAppId?: string;

  /** Crash reports */
  apmAppId?: string;
  apmAppName?: string;
  envType?: string;

  // Deployment
  /** The school's main web origins. */
  coreDomain?: string[];
  serviceHosts?: Partial<ServiceHosts>;
  /** The school's former main web host. If `appHost` still names it, pages come from the teaching site. */
  formerAppHost?: string;
  publicHosts?: Partial<PublicHosts>;
  /** Time servers. They are asked if no site tells the time. */
  ntpServers?: string[];
  /** Further hosts of the school; "*.school.test" stands for every host below school.test. */
  schoolHosts?: string[];
  /** Hosts that the browser reaches at another address: host pattern to "ip:port". */
  resolve?: Record<string, string>;
  /** Files with certificates (PEM) that the browser trusts besides the system's. */
  trust?: string[];
  /** Certificates (PEM) of the publishers whose installers may be opened. Without any, no installer is opened. */
  installerPublishers?: string[];
  /** Path of the browser. */
  browser?: string;

  /** Query fragment for the test environment. It is never in the file, only in the running client's record. */
  tipsValue?: string;
}

/** Keys and tokens of the runtime file's member `secrets`, which no page gets. */
export type Secrets = Readonly<Record<string, string | undefined>>;
