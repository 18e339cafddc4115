import {
  commonDataMethods,
  defineCommonDataProperties,
  type CommonDataMethods,
  type CommonDataProperties,
  type CommonStore,
} from '@/enum/commonData';
import { overShadeViews } from '@/enum/commonData/overShade';
import { configurationViews } from './views/configuration';
import type { CommonDataServices } from './views/context';
import { mediaViews } from './views/media';
import { roomViews } from './views/room';
import { signalViews } from './views/signals';
import { templateViews } from './views/template';

export type { CommonDataServices };

type Views = ReturnType<typeof templateViews> &
  ReturnType<typeof mediaViews> &
  ReturnType<typeof roomViews> &
  ReturnType<typeof signalViews> &
  ReturnType<typeof configurationViews> &
  ReturnType<typeof overShadeViews>;

interface GeneralData {
  /** Entries that have no property. */
  getGeneralData(key: string): unknown;
  setGeneralData(key: string, data: unknown): void;
}

export type LocalCommonData = Omit<CommonDataMethods & CommonDataProperties, keyof Views> & Views & GeneralData;

/**
 * The data of the lesson that the pupil is in. Room pages write it, and all others read it. Each read and each write
 * goes to the store, where the values stay after the lesson.
 *
 * This also runs in pages, so this file and its views import nothing that needs Node.js. The methods do not use `this`.
 */
export function createLocalCommonData(store: CommonStore, services: CommonDataServices): LocalCommonData {
  const data = commonDataMethods(store, services.log);
  const context = { store, data, services };
  const general: GeneralData = {
    getGeneralData: (key) => store.getLocalData(key),
    setGeneralData: (key, value) => store.setLocalData(key, value),
  };
  const all = { ...data, ...general };
  defineCommonDataProperties(all, store, services.log);
  // Views come last, because their methods replace the plain ones of the same name. The properties use them too.
  for (const views of [
    templateViews(context),
    mediaViews(context),
    roomViews(context),
    signalViews(context),
    configurationViews(context),
    overShadeViews(),
  ]) {
    Object.defineProperties(all, Object.getOwnPropertyDescriptors(views));
  }
  return all as unknown as LocalCommonData;
}
