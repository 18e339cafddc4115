// Holds the lesson's data in pages that do not get the client's. Each load of the page starts from the defaults.
import { mapValues } from 'lodash-es';
import { overShadeViews } from '@/enum/commonData/overShade';
import { InteractConfKey, StudentTplConfKey, SwitchStatus } from '@/enum/commonData/studentTplConf';
import { write, writeError } from '../log';
import { fallbackFields, setText } from './fallbackFields';

type Fields = Record<string, unknown>;
type Methods = Record<string, (value?: unknown) => unknown>;

const TAG = '[CommonData]:';

/**
 * Null and undefined become an empty object, so a lookup on an unset field gives undefined instead
 * of throwing. An existing object is returned itself, not a copy, which is what lets
 * updateInitDataStatus write into the field.
 */
const recordOf = (value: unknown): Fields => (value ?? {}) as Fields;

/** Returns undefined for a text that is not JSON, and passes the error to `failed`. */
function parse(text: unknown, failed?: (error: unknown) => void): unknown {
  try {
    // JSON.parse turns its argument into text first, so undefined fails in the same way as a
    // broken text and ends in the catch.
    return JSON.parse(text as string) as unknown;
  } catch (error) {
    failed?.(error);
    return undefined;
  }
}

function plainMethods(fields: Fields): Methods {
  const methods: Methods = {};
  // The default for says applies when the entry leaves it undefined. An explicit false passes
  // through and keeps the setter silent.
  for (const [name, { get, set, says = setText(name) }] of Object.entries(fallbackFields)) {
    // The field is looked up at call time, so the getter sees later changes, and it hands out the
    // stored object itself.
    if (get) methods[get] = () => fields[name];
    if (!set) continue;
    methods[set] = (value) => {
      if (says) write(says, value);
      fields[name] = value;
    };
  }
  return methods;
}

/** The course template, and the configurations that come with it as JSON texts. */
function templateMethods(fields: Fields, plain: Methods) {
  const getStudentTplConf = (key: string): unknown => recordOf(fields.studentTplConf)[key];

  // Returns a step that reads the text when it runs, so the template must be stored before. An
  // empty or missing text leaves the field as it was, while a broken one is logged and replaces
  // the field with an empty object.
  const unfolding = (key: string, field: string, what: string) => (): void => {
    const text = getStudentTplConf(key);
    write(TAG, what, text);
    if (text) fields[field] = parse(text, () => writeError(TAG, `${what} JSON.parse 解析失败`, text)) ?? {};
  };
  const setInteractConfAll = unfolding(StudentTplConfKey.interactConf, 'interactConfAll', '互动-配置信息');
  const setStyleConfAll = unfolding(StudentTplConfKey.styleConf, 'styleConf', '端-配置信息');

  // The settings are JSON within JSON: the entry comes from the unfolded record, and its value is
  // a text that is parsed here on each call. An unknown key gets a hidden entry whose name says
  // that it is missing, so callers can read valid and value without a check.
  function getInteractConf(key: string) {
    write(TAG, '互动-指定互动-所有配置信息', fields.interactConfAll);
    const entry = recordOf(fields.interactConfAll)[key] ?? {
      name: `字段不存在-${key}`,
      valid: SwitchStatus.HIDE,
      value: '{}',
    };
    const { name, valid, value } = entry as Fields;
    write(TAG, '互动-指定互动-配置信息 name valid value', name, valid, value);
    return { name, valid, value: parse(value) ?? {} };
  }

  // With the value {"teachType":1} the field becomes 1. A template without that entry sets it to
  // undefined, even if it had a type before.
  function setTeachingType(): void {
    fields.teachingType = recordOf(getInteractConf(InteractConfKey.teachType).value).teachType;
    write(TAG, '授课类型', fields.teachingType);
  }

  return {
    ...{ getStudentTplConf, setInteractConfAll, setStyleConfAll, getInteractConf, setTeachingType },
    setStudentTplConf(template: unknown): void {
      plain.setStudentTplConf(template);
      // The order matters: setTeachingType reads interactConfAll, which the first step has just
      // filled from the new template.
      for (const derive of [setInteractConfAll, setStyleConfAll, setTeachingType]) derive();
    },
    getStyleConfValue(key: string): unknown {
      write(TAG, '端-指定信息-所有配置信息', fields.styleConf);
      return recordOf(fields.styleConf)[key] ?? {};
    },
  };
}

export function createFallback() {
  // The initial values are cloned because the methods change some fields in place. Without the
  // copy those changes would reach the shared table and any fallback created later.
  const fields: Fields = mapValues(fallbackFields, ({ initial }) => structuredClone(initial));
  const plain = plainMethods(fields);
  const listOf = (name: string): Fields[] => (fields[name] ?? []) as Fields[];
  const told = (name: string, text: string) => (): unknown => (write(TAG, text, fields[name]), fields[name]);
  // With a name this finds one entry, or undefined if there is none. Without a name it returns the
  // whole list.
  const getSwitchConfig = (name?: string): unknown =>
    name ? listOf('switchConfig').find((entry) => entry.name === name) : fields.switchConfig;

  // Later members replace earlier ones of the same name. templateMethods has to follow plain, as
  // its setStudentTplConf takes the place of the plain setter and calls that one first.
  return {
    ...plain,
    ...templateMethods(fields, plain),
    ...overShadeViews(),
    getUid: told('uid', '获取自已的uid'),
    getKickOut: told('canKickOut', '获取当前登录状态'),
    getLiveRoomId: () => Number(fields.liveRoomId),
    // This comparison is strict, so a uid of 7 does not match a studentUid held as text. The proxy
    // answers getMyData with its own reader, which compares both as texts.
    getMyData: () => listOf('userList').find(({ studentUid }) => studentUid === fields.uid),
    getSwitchConfig,
    getInitSwitchConfig: getSwitchConfig,
    setInitSwitchConfig: plain.setSwitchConfig,
    isSitRoom43: () => recordOf(fields.roomRatioValue).isSitRoom43,
    isSitRoom169: () => recordOf(fields.roomRatioValue).isSitRoom169,
    getPreloadingData: () => ({ skinsDownloadType: '' }),
    getGeneralData: (name: string) => fields[name],
    // Reaches the same record as the named methods: setting uid here changes what getUid returns.
    // Names outside the table are accepted too.
    setGeneralData: (name: string, value: unknown) => (fields[name] = value),

    setStreamConf(conf: Fields): void {
      // The token is split off so that the log line below gets the rest, and the plain setter for
      // it logs nothing. The stored streamConf is the complete object, token included.
      const { token, ...open } = conf;
      plain.setAppId(conf.appId);
      plain.setToken(token);
      plain.setStreamRoomId(conf.streamRoomId);
      write('[CommonData]:base数据setStreamConf被设置为', open);
      fields.streamConf = conf;
    },

    setScissorInfo(value: unknown): void {
      if (!value) return;
      fields.scissorInfo = value;
      write(TAG, '视频裁剪分流数据:', value);
    },
    getScissorInfo(): unknown {
      // A stored text is parsed at each read and gives undefined if it is broken. With nothing
      // stored the result is an empty object.
      const stored = fields.scissorInfo || {};
      return typeof stored === 'string' ? parse(stored, (error) => writeError(TAG, 'getScissorInfo', error)) : stored;
    },

    /** The users are matched by their place in the list. */
    updateInitDataStatus(change: Fields): void {
      const { livingScenes, status: lessonStatus, userList } = change;
      // The test is for the key and not for its value, so a change to 0 or false is written as
      // well.
      if ('livingScenes' in change) Object.assign(recordOf(fields.initRoomData), { livingScenes });
      if ('status' in change) Object.assign(recordOf(fields.CURRENT_ROOM), { lessonStatus });
      // The result keeps the length of the held list: surplus entries in the change are dropped,
      // and users without a counterpart stay as they are.
      if (Array.isArray(userList))
        fields.userList = listOf('userList').map((user, index) => ({ ...user, ...recordOf(userList[index]) }));
    },
  };
}

export const CommonDataFallback = createFallback();
