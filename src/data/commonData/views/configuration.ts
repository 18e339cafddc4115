import { LocalDataKey } from '@/enum/storeKeys';
import { isArray, isObject } from '@/utils/kinds';
import { print } from '@/utils/print';
import type { ViewContext } from './context';
import { fieldOf, type Fields } from './shapes';

const hasFields = (value: unknown): value is object => isObject(value) || isArray(value);

/** In-room skin. */
const THEME_ROOM = 11;

/** Data that is not the lesson's own: shared between pages, switched from outside, or given by the installation. */
export function configurationViews({ store, data, services }: ViewContext) {
  const getSharedData = (): unknown => store.storage.get(LocalDataKey.SHARED_DATA);
  const getGrayConfig = () => store.storage.get(LocalDataKey.GRAY_CONFIG) as Fields | null | undefined;

  return {
    getSharedData,

    /** Merges the fields into the shared record, or replaces the record with `cover`. Always returns true. */
    setSharedData(shared: unknown, config?: { cover?: unknown }): true {
      if (hasFields(shared)) {
        const before = getSharedData();
        const merged = { ...(hasFields(before) ? before : {}), ...shared };
        store.storage.set(LocalDataKey.SHARED_DATA, config?.cover ? shared : merged);
      } else if (config?.cover) {
        print('Shared data is not supported ', shared);
      }
      return true;
    },

    /** If the list is empty, takes the rules from the cloud. As long as the cloud has none, each read asks again. */
    getDoubleCloudRules(): unknown {
      const rules = data.getDoubleCloudRules();
      const isEmpty = rules === '' || (isArray(rules) && rules.length === 0);
      const fromCloud = isEmpty ? services.getAllRules() : undefined;
      if (!fromCloud) return rules;
      data.setDoubleCloudRules(fromCloud);
      return data.getDoubleCloudRules();
    },

    getGrayConfig,
    getRuntimeConfig: () => services.runtimeConfig(),
    getAIConfig() {
      const runtime = services.runtimeConfig();
      return {
        enable: Boolean(runtime.enable_mixroom_ai && fieldOf(getGrayConfig(), 'ENABLE_AI')),
        path: runtime.mixroom_ai_path,
      };
    },

    getThemePathById: (primaryKey: string | number, sourceType?: number) =>
      services.getThemePath(sourceType || THEME_ROOM, primaryKey),
    getThemeFileById: (fileName: string, primaryKey: string | number, sourceType: number = THEME_ROOM) =>
      services.getThemeFileById(fileName, sourceType, primaryKey),
  };
}
