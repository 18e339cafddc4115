import * as fs2 from './fs2';

export { decompress } from './fileBase';

// @offered: all that follows.

export { copyFile, compress, removePath } from './fileBase';
export { FileOperation } from '../offered/fileOperation';
export { fs2 };
export const { isFile, listPaths, removeSync } = fs2;

/** Holds what `setup` was given. */
export const settings: { userPath?: string } = {};

export const setup = (userPath: string): void => void (settings.userPath = userPath);
