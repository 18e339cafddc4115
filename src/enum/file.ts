/** Folders that the before-class pages may name. If the pupil chooses another one, it is stored under the same key. */
export const FILE_DIR = {
  screenShot: 'screenShot',
  cacheVideo: 'cacheVideo',
  desktop: 'desktop',
  documents: 'documents',
  velkDocument: 'velkDocument',
} as const;
export type FILE_DIR = (typeof FILE_DIR)[keyof typeof FILE_DIR];

/** Operations of the file manager channel. */
export const FILE_METHOD = {
  setDir: 'setDir',
  getDir: 'getDir',
  openDir: 'openDir',
  createDir: 'createDir',
  readFile: 'readFile',
  writeFile: 'writeFile',
  deleteFile: 'deleteFile',
  exists: 'exists',
  listDir: 'listDir',
  getPcPathConfig: 'getPcPathConfig',
  checkDiskSpace: 'checkDiskSpace',
  getLectureTotalCache: 'getLectureTotalCache',
  removeLecture: 'removeLecture',
} as const;
export type FILE_METHOD = (typeof FILE_METHOD)[keyof typeof FILE_METHOD];
