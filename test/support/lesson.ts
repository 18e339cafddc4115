import { CommonStore } from '@/enum/commonData';
import { createLocalCommonData } from '@/data/commonData/localCommonData';
import type { CommonDataServices } from '@/data/commonData/views/context';

/** A lesson's data over a store in memory, for tests. */
export function testLesson(services: Partial<CommonDataServices> = {}) {
  const texts = new Map<string, string | undefined>();
  const storage = {
    get(key: string): unknown {
      const text = texts.get(key);
      return text === undefined ? undefined : (JSON.parse(text) as unknown);
    },
    set: (key: string, value: unknown) => void texts.set(key, JSON.stringify(value)),
  };
  const data = createLocalCommonData(new CommonStore(storage), { log: () => {}, ...services } as CommonDataServices);
  return { data, storage };
}
