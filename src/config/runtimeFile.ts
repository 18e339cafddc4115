import { readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { isObject } from '@/utils/kinds';
import { commandLine } from './commandLine';
import { isCoreLayout, PROJECT_PATH } from './layout';
import type { RuntimeConfig, Secrets } from './runtimeTypes';

const DEFAULT_APP_HOST = 'https://www.korvani.test';

/** Path of the runtime file. The configuration tool writes this file too. */
export const RUNTIME_FILE =
  commandLine.runtime ?? join(PROJECT_PATH, isCoreLayout ? 'runtime.json' : 'config/appConfig/runtime.json');

export interface RuntimeFile {
  config: RuntimeConfig;
  secrets: Secrets;
}

/** Reads the runtime file. The client cannot start without it, so each error names the file and what is wrong. */
export function readRuntimeFile(path = RUNTIME_FILE): RuntimeFile {
  const { secrets = {}, ...rest } = readRuntimeRecord(path);
  const config = { appHost: DEFAULT_APP_HOST, ...rest } as RuntimeConfig;
  // Paths that begin with a slash are added to it.
  config.appHost = config.appHost.replace(/\/+$/, '');
  // An installed client may be in any folder, so these paths are relative to the runtime file.
  if (config.trust) config.trust = config.trust.map((file) => resolve(dirname(path), file));
  // A name alone is looked for in the system's search path.
  if (config.browser?.includes('/')) config.browser = resolve(dirname(path), config.browser);
  return { config, secrets: secrets as Secrets };
}

/** Returns everything in the file, in its order. */
export const readRuntimeRecord = (path: string): Record<string, unknown> => parse(path, read(path));

function read(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch (error) {
    const isMissing = (error as NodeJS.ErrnoException).code === 'ENOENT';
    throw new Error(
      `Runtime file ${path} ${isMissing ? 'is missing' : `cannot be read: ${(error as Error).message}`}`,
      {
        cause: error,
      },
    );
  }
}

function parse(path: string, text: string): Record<string, unknown> {
  let record: unknown;
  try {
    // Some editors for Windows put a byte order mark in front of the text.
    record = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch (error) {
    throw new Error(`Runtime file ${path} is not valid JSON: ${(error as Error).message}`, { cause: error });
  }
  if (!isObject(record)) throw new Error(`Runtime file ${path} holds no JSON object`);
  // All of the client's folders have this name.
  if (typeof record.appName !== 'string' || !record.appName) throw new Error(`Runtime file ${path} has no "appName"`);
  return record;
}
