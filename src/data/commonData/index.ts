import { runtimeConfig } from '@/config/runtimeConfig';
import { CommonDataLog } from '@/logger';
import commonStore from './commonStore';
import { createLocalCommonData, type CommonDataServices } from './localCommonData';

export type { LocalCommonData } from './localCommonData';

/** Cloud rules and skins belong to parts of the client that build on this one. */
type LaterServices = Pick<CommonDataServices, 'getAllRules' | 'getThemePath' | 'getThemeFileById'>;

let later: LaterServices | undefined;

/** Start-up hands in the services that the lesson's data cannot import. */
export function connectCommonData(services: LaterServices): void {
  later = services;
}

function connected(): LaterServices {
  if (!later) throw new Error('Cloud rules and skins are not connected to the lesson data yet');
  return later;
}

/** The main process's view of the current lesson's data. */
export const commonData = createLocalCommonData(commonStore, {
  log: (text, value) => CommonDataLog.debug(text, value),
  runtimeConfig: () => runtimeConfig,
  getAllRules: () => connected().getAllRules(),
  getThemePath: (...args) => connected().getThemePath(...args),
  getThemeFileById: async (...args) => connected().getThemeFileById(...args),
});
