import { mkdirSync, readdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathStrFormat } from './pathStrFormat';

export interface DirOptions {
  /** Removes what is in the folder already. */
  empty?: boolean;
  /** Access mode of new folders. */
  mode?: number | string;
}

/** Makes sure that a folder exists, with its parents. */
export function dir(path: string, opt: DirOptions = {}): { result: true } | { result: false; err: unknown } {
  const folder = pathStrFormat(path);
  try {
    mkdirSync(folder, { recursive: true, mode: opt.mode });
    const inside = opt.empty ? readdirSync(folder) : [];
    for (const name of inside) rmSync(join(folder, name), { recursive: true, force: true });
    return { result: true };
  } catch (err) {
    return { result: false, err };
  }
}
