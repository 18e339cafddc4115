// Steps of the start whose services are still to come. Each stands in its place in the order of the start, and does
// nothing or the least until its service takes over. Services that build on the start are handed in by `connectSteps`.
import { host, type HostWindow } from '@/shell';

/** There is nothing to do yet. */
const later = (): void => {};

export const steps = {
  // --- ready -------------------------------------------------------------------------------------------------------
  /** Asks the school and time servers how far this machine's clock is off. */
  startTimeCheck: later,
  /** Looks at the machine: memory `KRV_SYS_INFO`, stored `appInfo`. */
  readSystemInformation: async (): Promise<void> => {},
  /** The native crash reporter of this process. */
  startCrashReporter: later,
  /** Whether the school answers. For now the system's word counts, which also decides when no site can be asked. */
  checkNetWork: async (): Promise<boolean> => host.network.isOnline(),
  /** The viewer of crash logs, when the runtime file asks for it. */
  startCrashQuery: later,
  /** Which hosts serve which addresses, before a class. */
  loadCloudRules: async (): Promise<void> => {},
  /** The rules in force; none yet. */
  getAllRules: (): unknown => undefined,
  /** Takes every request of every page on the client's own road. */
  interceptRequests: later,
  /** The configuration tool and its keys. */
  startSwitchTest: async (): Promise<void> => {},
  /** What the client uses of the machine, regularly in the log. */
  startProcessInformation: async (): Promise<void> => {},

  // --- home window -------------------------------------------------------------------------------------------------
  /** The main side of the first-generation page API; asked once for each process. */
  ipcInit: later,
  /** Bus, lesson downloads and files of the home page, in this order: the latter two listen on the bus. */
  serveHomePage: (_window: HostWindow): void => {},
  /** Developer tool. */
  debugInit: later,
  /** Listens for what rooms ask for. */
  setUpRooms: later,
  /** From now on reports of windows and views count. */
  startWindowMonitoring: later,

  // --- classes -----------------------------------------------------------------------------------------------------
  /** Looks for a new version and offers it to the pupil; 0 when one is offered. */
  checkUpgrade: async (): Promise<{ IS_UPDATE: number } | undefined> => undefined,

  // --- home page loaded --------------------------------------------------------------------------------------------
  /** Remote switch of the front-end packages that lie on disk. */
  readOfflineResourceSwitch: async (): Promise<void> => {},
  /** Remote configuration of all classes. */
  readGlobalConfiguration: async (): Promise<void> => {},
  /** Fetches front-end packages and serves pages from them. */
  startModulePackages: later,

  // --- one second after ready --------------------------------------------------------------------------------------
  /** Folders and settings of course-ware. */
  startSourceManager: later,
  /** Downloads in class. */
  startDownloadManager: later,

  // --- before ready ------------------------------------------------------------------------------------------------
  /** Scheme under which pages find front-end packages. */
  registerModuleScheme: later,
  /** The client's own schemes, which the host takes only before it is ready. */
  registerSchemes: later,

  // --- end ---------------------------------------------------------------------------------------------------------
  /** A process of its own removes the browser's caches when the client has gone. */
  clearCache: later,
  /** Ends the processes that this client has started. */
  endOtherProcesses: later,
};

export type Steps = typeof steps;

export const connectSteps = (services: Partial<Steps>): void => void Object.assign(steps, services);
