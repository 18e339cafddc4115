import type { ILectureDownloadCodeNo } from '@/config/records/offlineLecture';

/** A package that goes with a lesson: its UI configuration or its room theme. */
export interface SidePackage {
  digest: string;
  url?: string;
  cdnUrlList?: { url: string }[];
  sourceType?: number;
}

/** What a page asks for. Everything else that it sends along is stored with the lesson. */
export interface LectureDownloadTask {
  type: number;
  id: string;
  /** Of the encoded playlist, or of the plain file. */
  url: string;
  /** The folder for a plain file. */
  path?: string;
  /** True allows more connections. Without it there is no metric. */
  nativeDownload?: boolean;
  extInfo?: {
    uid?: string | number;
    lessonId?: string | number;
    /** Bytes. */
    fileSize?: number;
    /** Megabytes. */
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

/** Segments at a time, by engine. */
export const ThreadNum = { NORMAL: 2, NATIVE: 10 } as const;
