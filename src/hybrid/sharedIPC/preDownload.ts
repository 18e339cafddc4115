import { anything, type Message, record, text } from './contract';

/** Pages of both generations can have the course-ware of lessons fetched ahead of class. */
export const SHARED_IPC_Enum = {
  startPreDownload: 'startPreDownload',
  stopPreDownload: 'stopPreDownload',
} as const;
export type PreDownload = keyof typeof SHARED_IPC_Enum;

export const VERSION_Enum = { V1: 'v1', V2: 'v2' } as const;
export type Version = (typeof VERSION_Enum)[keyof typeof VERSION_Enum];

export const preDownloadChannel = (version: Version, operation: PreDownload) => `${version}_${operation}` as const;

/** One-way messages. A start names the channel for the reports: one for each lesson that has ended. */
export const preDownloadMessages = {
  startPreDownload: { args: [record({ lectureConfig: anything, __cbEvent: text })] },
  stopPreDownload: { args: [anything] },
} as const satisfies Record<PreDownload, Message>;

export interface PreDownloadReport {
  id: number;
  /** 0 done, 1 failed, 2 stopped */
  status: 0 | 1 | 2;
}
