// Errors of downloads, and the texts that the pupil reads.

export const DownloadErrorEnum = {
  DownloadError: '1001',
  UNZipError: '1002',
  DISKError: '1003',
  NetWorkError: '1004',
  ProgramError: '1005',
  UnzipDiskError: '1006',
  ResourceError: '1007',
} as const;
export type DownloadErrorEnum = (typeof DownloadErrorEnum)[keyof typeof DownloadErrorEnum];

export const DownloadErrorMsgEnum = {
  DownloadError: '下载失败，网络不稳定，尝试更换网络重试吧～',
  UNZipError: '解压失败，请重试～',
  DISKError: '下载失败，存储空间不足，释放空间后重试吧～',
  NetWorkError: '下载失败，网络不稳定，尝试更换网络重试吧～',
  ProgramError: '下载失败，程序存在错误，请重试～',
  UnzipDiskError: '解压失败，存储空间不足，释放空间后重试吧～',
} as const;
export type DownloadErrorMsgEnum = (typeof DownloadErrorMsgEnum)[keyof typeof DownloadErrorMsgEnum];

/** The messages for lesson downloads, by numeric code. Only this table has a message for a missing resource. */
export const lectureErrorTypeMsg: Readonly<Record<number, string>> = {
  1001: DownloadErrorMsgEnum.DownloadError,
  1002: DownloadErrorMsgEnum.UNZipError,
  1003: DownloadErrorMsgEnum.DISKError,
  1004: DownloadErrorMsgEnum.NetWorkError,
  1005: DownloadErrorMsgEnum.ProgramError,
  1006: DownloadErrorMsgEnum.UnzipDiskError,
  1007: DownloadErrorMsgEnum.NetWorkError,
};
