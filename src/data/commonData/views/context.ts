import type { RuntimeConfig } from '@/config/runtimeTypes';
import type { ChangeLog, CommonDataMethods, CommonStore } from '@/enum/commonData';

/** What the lesson's data needs from other modules. Pages and the main process each provide it in their own way. */
export interface CommonDataServices {
  log: ChangeLog;
  runtimeConfig(): Readonly<RuntimeConfig>;
  /** The rule groups of the cloud, or nothing. */
  getAllRules(): unknown;
  getThemePath(sourceType: number, id: string | number): string | undefined;
  getThemeFileById(fileName: string, sourceType: number, id: string | number): Promise<unknown>;
}

/** What a view is made from. */
export interface ViewContext {
  store: CommonStore;
  /** The plain reads and writes of the properties. */
  data: CommonDataMethods;
  services: CommonDataServices;
}
