export const DownloadEventType = {
  startDownload: 'startDownload',
  download: 'download',
  downloadError: 'downloadError',
  unzipError: 'unzipError',
  finish: 'finish',
  finishOne: 'finishOne',
} as const;
export type DownloadEventType = (typeof DownloadEventType)[keyof typeof DownloadEventType];

export const DownloadStatus = {
  resolved: 'resolved',
  pending: 'pending',
  reject: 'reject',
} as const;
export type DownloadStatus = (typeof DownloadStatus)[keyof typeof DownloadStatus];

/** Share of a lesson's resources that came from the cache. */
export const Cache = {
  noCache: 0,
  someCache: 1,
  allCache: 2,
} as const;
export type Cache = (typeof Cache)[keyof typeof Cache];

/** How one package of a run has ended. */
export interface PackageOutcome {
  /** The folder in which the package is unpacked. For a failed package, the folder of its zip file. */
  path: string;
  sourceType: number;
  tid?: string | number;
  /** 2 for done, 3 for failed. */
  status: number;
  errMsg?: string;
  errType?: string;
}

/** Pages follow a download of course-ware by messages of this kind. */
export interface DownloadReport {
  event: DownloadEventType;
  parameters: {
    event?: DownloadEventType;
    /** Whole percent. */
    progress?: number;
    errNo?: number;
    /** The error's code. If a single package has failed, "_" and the package's source type follow. */
    errType: string;
    errMsg: string;
    /** KB per second. */
    networkspeed?: number;
    sourceType?: number;
    step?: Cache;
    allDoneList?: PackageOutcome[];
    uiPackagePath?: string;
    AIModelPath?: string;
  };
}
