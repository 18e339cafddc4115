import type { ILectureDownloadCodeNo } from '@/config/records/offlineLecture';

/** A package that belongs to a lesson: its UI configuration or its room theme. */
export interface SidePackage {
  digest: string;
  url?: string;
  cdnUrlList?: (string | { url?: string })[];
  sourceType?: number;
}

/** The request of a page for a download. All further fields that the page sends are stored with the lesson. */
export interface LectureDownloadTask {
  type: number;
  id: string;
  /** The address of the encoded playlist or of the plain file. */
  url: string;
  /** The folder for a plain file. */
  path?: string;
  /** If true, more connections are used. If the field is missing, the speed is not reported. */
  nativeDownload?: boolean;
  extInfo?: {
    uid?: string | number;
    lessonId?: string | number;
    /** In bytes. */
    fileSize?: number;
    /** In megabytes. */
    VideoSize?: number;
    uiConfigData?: SidePackage;
    themeConfigData?: SidePackage;
    [more: string]: unknown;
  };
}

export interface NotesRequest {
  _nid: string;
  url: string;
  name: string;
}

export interface Extent {
  path?: string;
  total: number;
  current: number;
}

export type JobEvent =
  | [event: 'progress', data: Extent & { type: 'progress'; speed: number }]
  | [event: 'end', data: Extent & { code: ILectureDownloadCodeNo; extInfo?: Record<string, unknown> }]
  | [event: 'error', data: { code: ILectureDownloadCodeNo; errmsg?: string; path?: string }]
  | [event: 'uiConfig', data: { uiConfig: unknown }]
  | [event: 'themeConfig', data: { themeConfig: { path: string } }]
  | [event: 'stop', data: { id: string }];

export type JobCallback = (...event: JobEvent) => void;

/** How many segments each engine downloads at the same time. */
export const ThreadNum = { NORMAL: 2, NATIVE: 10 } as const;
