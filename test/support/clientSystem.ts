// The client may run on another system than its tests. There, files have other names, and the shell is another one.
import { pathToFileURL } from 'node:url';
import { isWindows } from './windows/client';

/** How the client names a file or folder of the tests. Wine shows all of them on the drive Z. */
export const clientPath = (path: string): string => (isWindows ? `Z:${path.replaceAll('/', '\\')}` : path);

/** The address of a file, from the client's name for it. */
export const fileAddress = (path: string): string => pathToFileURL(path, { windows: isWindows }).href;

/** How the tests name a file or folder, from the client's name for it. */
export const testPath = (path: string): string =>
  isWindows ? path.replace(/^[a-z]:/i, '').replaceAll('\\', '/') : path;

/** A line for the client's shell that writes a word and a line break into a file. */
export const writing = (word: string, path: string): string => `echo ${word}> ${clientPath(path)}`;

/** The client's shell, with the options before its line. */
export const shell = isWindows ? { cmd: 'cmd.exe', args: ['/d', '/c'] } : { cmd: 'sh', args: ['-c'] };

/** Whether to skip a test, because Wine lacks what it needs. The argument only tells the reader what that is. */
export const wineLacks = (_what: string): boolean => isWindows;
