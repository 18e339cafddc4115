/*
 * Takes a course template apart and answers questions about its parts. `setStudentTplConf` stores
 * the template first, then unfolds its two JSON texts into store entries of their own, and last
 * derives the teaching type from the interaction entries. The order matters, because each step
 * reads through `data` what an earlier one has put into `store`.
 */
import { InteractConfKey, StudentTplConfKey, SwitchStatus } from '@/enum/commonData/studentTplConf';
import { isObject } from '@/utils/kinds';
import { print } from '@/utils/print';
import type { ViewContext } from './context';
import { fieldOf, jsonOf, type Fields } from './shapes';

export interface InteractConf {
  name: unknown;
  valid: unknown;
  value: unknown;
}

/** The course template, and the configurations that come with it as JSON texts. */
export function templateViews({ store, data }: ViewContext) {
  const getStudentTplConf = (key: string): unknown => fieldOf(data.getStudentTplConfAll(), key);

  /** If the template does not have the entry, the configuration stays as it is, even if it is an earlier lesson's. */
  function unfold(entry: string, name: string, failure: string): void {
    const text = getStudentTplConf(entry);
    if (!text) return;
    const configuration = jsonOf(text);
    if (configuration === undefined) print(failure, text);
    // Text that does not parse leaves an empty record, so an earlier lesson's values do not
    // outlive it.
    store.setLocalData(name, configuration ?? {});
  }

  const setInteractConfAll = (): void =>
    unfold(StudentTplConfKey.interactConf, 'interactConfAll', '[CommonData] 互动-配置信息 JSON.parse 解析失败');
  const setStyleConfAll = (): void =>
    unfold(StudentTplConfKey.styleConf, 'styleConf', '[CommonDta] 端-配置信息 JSON.parse 解析失败');

  function getInteractConf(key: string): InteractConf {
    const entry = fieldOf(data.getInteractConfAll(), key);
    const missing: Fields = { name: `字段不存在-${key}`, valid: SwitchStatus.HIDE, value: {} };
    const { name, valid, value } = isObject(entry) ? entry : missing;
    print('[CommonData] 互动-指定互动-配置信息 name valid value', name, valid, value);
    // Numbers and booleans stay as they are, so false is not lost. Text such as '{"a":1}' becomes
    // a record, and whatever gives no JSON becomes {}.
    const isPlain = typeof value === 'number' || typeof value === 'boolean';
    return { name, valid, value: isPlain ? value : (jsonOf(value) ?? {}) };
  }

  function setTeachingType(): void {
    store.setLocalData('teachingType', fieldOf(getInteractConf(InteractConfKey.teachType).value, 'teachType'));
  }

  return {
    getStudentTplConf,
    setInteractConfAll,
    setStyleConfAll,
    getInteractConf,
    setTeachingType,

    setStudentTplConf(template: unknown): void {
      store.setLocalData('studentTplConf', template);
      setInteractConfAll();
      setStyleConfAll();
      setTeachingType();
    },

    getStyleConfValue(key: string): unknown {
      const all = data.getStyleConfAll();
      print('[CommonDta] 端-指定信息-所有配置信息', all);
      // Falsy entries such as 0 or false become an empty record too.
      return fieldOf(all, key) || {};
    },
  };
}
