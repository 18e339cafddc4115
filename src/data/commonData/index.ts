import { runtimeConfig } from '@/config/runtimeConfig';
import { CommonDataLog } from '@/logger';
import { Port } from '@/utils/port';
import commonStore from './commonStore';
import { createLocalCommonData, type CommonDataServices } from './localCommonData';

export type { LocalCommonData } from './localCommonData';

/** Cloud rules and skins belong to modules that themselves import this one, so they are handed in at the start. */
export const lessonLookups = new Port<Pick<CommonDataServices, 'getAllRules' | 'getThemePath' | 'getThemeFileById'>>(
  'look-ups of the lesson’s data',
);

/** The main process's view of the current lesson's data. */
export const commonData = createLocalCommonData(commonStore, {
  log: (text, value) => CommonDataLog.debug(text, value),
  runtimeConfig: () => runtimeConfig,
  getAllRules: () => lessonLookups.get().getAllRules(),
  getThemePath: (...args) => lessonLookups.get().getThemePath(...args),
  getThemeFileById: async (...args) => lessonLookups.get().getThemeFileById(...args),
});
