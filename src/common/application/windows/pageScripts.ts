import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { MARK_POINT_TYPE_ENUM, PC_STAGE_ENUM } from '@/config/businessConfig';
import { API_VERSION } from '@/config/coreConfig';
import { isCoreLayout } from '@/config/layout';
import { V1_PRELOAD_PATH, V2_PRELOAD_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { pageHosts, schoolHosts } from '@/config/schoolHosts';
import type { PageOptions, PageScript } from '@/shell';
import { LOCAL_HOST } from '@/shell/addresses/hosts';
import { isMac } from '@/utils/platform';

/** Constants on the page API of rooms and their views. */
const roomValues = { API_VERSION, PC_STAGE_ENUM, MONITORING_MARK: MARK_POINT_TYPE_ENUM.APM, isMac };

/** The bootstrap scripts by name, with the values that they get. Each belongs to a kind of window or view. */
const scripts = {
  /** The home window and rooms of the first generation. */
  index: { folder: V1_PRELOAD_PATH, subFrames: true, values: { isCoreLayout } },
  /** Windows whose pages need to know the client's configuration, and nothing else. */
  other: { folder: V1_PRELOAD_PATH, subFrames: false, values: { appConfig: runtimeConfig } },
  /** The client's own pages that speak to the main process directly. */
  builtIn: { folder: V1_PRELOAD_PATH, subFrames: false, values: { appConfig: runtimeConfig } },
  /** Room windows: mixed rooms, three-split-screen rooms, and mixed rooms without network. */
  bw: { folder: V2_PRELOAD_PATH, subFrames: true, values: roomValues },
  bwSanlive: { folder: V2_PRELOAD_PATH, subFrames: true, values: roomValues },
  offlineBwPreload: { folder: V2_PRELOAD_PATH, subFrames: true, values: roomValues },
  /**
   * Views in room windows: ordinary ones, overlays, and those that belong to another view. `inFrames` is a script for
   * their frames.
   */
  bv: { folder: V2_PRELOAD_PATH, subFrames: false, inFrames: 'viewFrame', values: roomValues },
  uibv: { folder: V2_PRELOAD_PATH, subFrames: false, values: roomValues },
  parentbv: { folder: V2_PRELOAD_PATH, subFrames: false, inFrames: 'viewFrame', values: roomValues },
  /** The developer tool. */
  debugPreload: { folder: V2_PRELOAD_PATH, subFrames: true, values: {} },
  /** Toasts and dialogs. */
  clientui: { folder: V2_PRELOAD_PATH, subFrames: false, values: {} },
} as const;

export type ScriptName = keyof typeof scripts;

const forOwnPages: readonly ScriptName[] = ['builtIn', 'clientui', 'debugPreload'];

/**
 * Returns the page settings with the bootstrap script of that name. Only pages on this machine and those of the school
 * run the script. Without it a page cannot speak to the client.
 */
export function pageScripts(name: ScriptName): PageOptions {
  const kind = scripts[name];
  const script = (name: string, subFrames: boolean): PageScript => ({
    name,
    source: readFileSync(join(kind.folder, `${name}.js`), 'utf8'),
    subFrames,
  });
  const ofFrames = 'inFrames' in kind ? [script(kind.inFrames, true)] : [];
  const hosts = forOwnPages.includes(name)
    ? { hosts: [LOCAL_HOST] }
    : { hosts: [LOCAL_HOST, ...pageHosts], serviceHosts: schoolHosts.filter((name) => !pageHosts.includes(name)) };
  return { ...hosts, scripts: [script(name, kind.subFrames), ...ofFrames], values: kind.values };
}
