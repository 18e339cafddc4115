import { getThemeFileById, getThemePath } from '@/business/download/themeLookup';
import { doubleCloud } from '@/common/network';
import { runtimeConfig } from '@/config/runtimeConfig';
import { lessonChannels } from '../sharedIPC/privateChannels';
import { servePrivate } from './mayCall';

/** Gives the lesson's data in pages what it finds in the main process only. */
export const startLessonServices = (): void =>
  servePrivate(lessonChannels, {
    'commonData/runtimeConfig': () => runtimeConfig,
    'commonData/getAllRules': () => doubleCloud.getAllRules(),
    'commonData/getThemePath': (_sender, sourceType, id) => getThemePath(sourceType, id),
    'commonData/getThemeFileById': (_sender, fileName, sourceType, id) => getThemeFileById(fileName, sourceType, id),
  });
