import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { isCoreLayout } from '@/config/layout';
import { V1_PRELOAD_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { schoolHosts } from '@/config/schoolHosts';
import type { PageOptions } from '@/host/shell';

/** Bootstrap scripts by their names, each for the kind of window or view that has it, and what they find as values. */
const scripts = {
  /** The home window and rooms of the first generation. */
  index: { folder: V1_PRELOAD_PATH, subFrames: true, values: { isCoreLayout } },
  /** Windows whose pages need to know the client's configuration, and nothing else. */
  other: { folder: V1_PRELOAD_PATH, subFrames: false, values: { appConfig: runtimeConfig } },
} as const;

/** Built-in pages, whatever school the client belongs to. */
const LOCAL_HOST = 'client.invalid';

/**
 * What the pages of a window or view get of the client: the bootstrap script of that name, in built-in pages and pages
 * of the school alone. Pages without any script cannot speak to the client.
 */
export function pageScripts(name: keyof typeof scripts): PageOptions {
  const { folder, subFrames, values } = scripts[name];
  const source = readFileSync(join(folder, `${name}.js`), 'utf8');
  return { hosts: [LOCAL_HOST, ...schoolHosts], scripts: [{ name, source, subFrames }], values };
}
