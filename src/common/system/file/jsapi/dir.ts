import { mkdirSync } from 'node:fs';
import { emptyFolder } from '../remove';
import { pagePath } from '../pagePath';

export interface DirOptions {
  /** Removes what is in the folder already. */
  empty?: boolean;
  /** Access mode of new folders. */
  mode?: number | string;
}

/** Makes sure that a folder exists, with its parents. */
export function dir(path: string, opt: DirOptions = {}): { result: true } | { result: false; err: unknown } {
  try {
    const folder = pagePath(path);
    mkdirSync(folder, { recursive: true, mode: opt.mode });
    if (opt.empty) emptyFolder(folder);
    return { result: true };
  } catch (err) {
    return { result: false, err };
  }
}
