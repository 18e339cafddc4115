import { isEqual } from 'lodash-es';
import { memoryData } from '@/data/memoryData';
import { MemoryKey } from '@/enum/storeKeys';
import { isList, listOf, withNumbers } from '@/enum/answers';
import { CloudRulesTmpKey, CourseStatus } from '@/enum/net';
import { APPInitLog, DoubleCloudLog } from '@/logger';
import { isArray, isObject } from '@/utils/kinds';
import { messageOf } from '@/utils/errors';
import { sleep } from '@/utils/timer';
import { get } from '../simple/requestFactory';
import { getLocalRules, readRules, type RuleEntry, type RuleGroup, writeRules } from './ruleList';
import { appInfo, courseIds, type CourseOptions, getRequestURL } from './requests';
import { rulesFile } from './rulesFile';

/** The shortest time between two updates, and between two fetches of the same kind, in milliseconds. */
export const BEFORE_CLASS_MIN_TIME_INTERVAL = 500;
export const MIN_TIME_INTERVAL = 200;

/** The home page waits no longer than this for the rules. Those that come later are used from then on. */
const HOME_PATIENCE_MS = 5000;

/** The first pause before the rules are fetched again, and the longest. */
const PAUSE_MS = { first: 500, longest: 300_000 };

/** All pupils may have had the same failure at once. Afterwards they ask at different times. */
const spread = (ms: number): number => ms * (1 + Math.random());

const isOffline = (): boolean => memoryData.get(MemoryKey.isOnline) === 'offline';

/** The pupil has to wait for the rules before the class opens. */
const CLASS_PATIENCE_MS = 5000;

interface RuleAnswer {
  errNo: number;
  data?: unknown;
}

/**
 * Returns the host with its port. The service may also write a whole address, with any slashes that a browser accepts.
 */
const hostIn = (domain: string): string =>
  domain
    .trim()
    .replace(/^(\w+:)?[/\\]+/, '')
    .split(/[/\\?#]/, 1)[0];

/** A pattern is the beginning of a path. An empty one would send every request of the client to its host. */
const isPattern = (text: unknown): text is string => typeof text === 'string' && text.startsWith('/');

/**
 * Returns the rules of an answer. Entries without a host are left out, since one of them would disable all rules.
 * Entries without patterns stay: they move no request, but may name a host. Neither is a reason to refuse a class.
 */
function rulesIn(answer: RuleAnswer | null): RuleGroup | undefined {
  if (answer?.errNo !== 0) return undefined;
  const { data } = answer;
  // The service has several ways of saying that there are no rules.
  if (!data || (isArray(data) && data.length === 0)) return {};
  if (!isObject(data)) return undefined;
  const group: RuleGroup = data;
  const cfg = group.cfg || [];
  if (!isList(cfg)) return undefined;
  const entries = listOf<unknown>(cfg).flatMap((entry) => {
    const { domain, patterns } = isObject(entry) ? entry : {};
    const host = typeof domain === 'string' ? hostIn(domain) : '';
    if (!host) return [];
    return [{ ...(entry as RuleEntry), domain: host, patterns: listOf(patterns).filter(isPattern) }];
  });
  return { ...group, cfg: entries };
}

/**
 * Fetches and keeps the cloud rules. The built-in group is always the last in the list. Before it comes the group for
 * the time before class, and in an open class the group of the class comes first.
 */
export class DoubleCloudRules {
  private static instance: DoubleCloudRules | undefined;

  // When each of these last happened. A fast computer asks for the first rules a tenth of a second after its start.
  private updateBeforeTimeFlag = -Infinity;
  private BeforeCourseRulesFlag = -Infinity;
  private CourseRulesFlag = -Infinity;
  /** Called when the school has changed the before-class rules. Before the first answer, there are none. */
  onChange?: () => void;
  /** How many times in a row the before-class rules have not come. */
  private failures = 0;
  private again: NodeJS.Timeout | undefined;

  /** This clock never jumps. With the system clock, a change of the time could keep a pupil out of class. */
  constructor(
    private readonly file = rulesFile,
    private readonly uptime = () => performance.now(),
  ) {}

  static getInstance(): DoubleCloudRules {
    return (this.instance ??= new DoubleCloudRules());
  }

  /** @offered */
  getRequestURL = getRequestURL;

  getAllRules(): RuleGroup[] | undefined {
    return readRules();
  }

  /**
   * Called before the home page loads. Without the rules, that page would ask services which have moved, and not learn
   * who the pupil is. So if the first answer fails, the page waits for a second one. Never fails.
   */
  async prepareHome(fetched: Promise<unknown>): Promise<void> {
    const second = async (): Promise<void> => {
      if (this.failures === 0) return;
      await sleep(spread(PAUSE_MS.first));
      await this.updateBeforeClassRules();
    };
    await Promise.race([fetched.then(second), sleep(HOME_PATIENCE_MS)]);
  }

  /**
   * Called at the start. Sets the built-in rules, and then fetches the school's if the machine is online. Never fails.
   */
  async initLocalRules(): Promise<RuleGroup[] | false | void> {
    const rules = [getLocalRules()];
    try {
      writeRules(rules);
      // If the client was killed in class, the file still has the class's rules.
      if (this.file.exists()) await this.writeFile([], CloudRulesTmpKey.Course);
      return isOffline() ? rules : await this.getBeforeClassRules();
    } catch (error) {
      APPInitLog.error('initLocalRules error', messageOf(error));
    }
  }

  /** Fetches the before-class rules again, unless that has just been done. Never fails. */
  async updateBeforeClassRules(): Promise<void> {
    if (this.uptime() - this.updateBeforeTimeFlag <= BEFORE_CLASS_MIN_TIME_INTERVAL) return;
    try {
      await this.getBeforeClassRules();
    } catch (error) {
      APPInitLog.error('updateBeforeClassRules error', messageOf(error));
    }
    this.updateBeforeTimeFlag = this.uptime();
    DoubleCloudLog.info('更新课前规则');
  }

  /** Returns false if the service refuses. After a failure, the rules are fetched again until they have come. */
  async getBeforeClassRules(): Promise<false | void> {
    const url = getRequestURL(CourseStatus.Front);
    DoubleCloudLog.info(`获取课前规则_url:${url}`);
    if (this.uptime() - this.BeforeCourseRulesFlag < MIN_TIME_INTERVAL) return;
    this.BeforeCourseRulesFlag = this.uptime();
    const { uid } = appInfo();
    let rules: RuleGroup | undefined;
    try {
      const answer = withNumbers(await get<RuleAnswer>(url, uid ? { uid } : {}));
      rules = rulesIn(answer);
      if (!rules) DoubleCloudLog.info(`获取课前规则_失败_res:${JSON.stringify(answer)}`);
    } finally {
      this.failures = rules ? 0 : this.failures + 1;
      this.planNextFetch();
    }
    if (!rules) return false;
    // The rules of an open class stay.
    const present = readRules() ?? [];
    writeRules([...present.slice(0, -2), rules, getLocalRules()]);
    if (!isEqual(present.at(-2)?.cfg ?? [], rules.cfg ?? [])) this.onChange?.();
    await this.writeFile(rules.cfg, CloudRulesTmpKey.Noctil);
    DoubleCloudLog.info('获取课前规则_结束');
  }

  private planNextFetch(): void {
    clearTimeout(this.again);
    if (this.failures === 0) return;
    const fetch = (): void => {
      // Without a network, the home page waits for the school, and then for the rules.
      if (!isOffline()) void this.updateBeforeClassRules();
    };
    this.again = setTimeout(fetch, spread(Math.min(PAUSE_MS.first * 2 ** this.failures, PAUSE_MS.longest))).unref();
  }

  /**
   * Called when a class is entered. Returns true if the rules of the class are now used, false if the service has
   * refused, and nothing if the last call was only a moment ago. Fails if there is no answer, or one that cannot be
   * understood.
   */
  async getCourseRules(options: CourseOptions): Promise<boolean | void> {
    if (this.uptime() - this.CourseRulesFlag < MIN_TIME_INTERVAL) return;
    this.CourseRulesFlag = this.uptime();
    const ids = courseIds(options);
    if (!ids) return true;
    const url = getRequestURL(CourseStatus.Ing);
    DoubleCloudLog.info(`获取课中规则_url:${url}`);
    const { uid = '', version = '', versionCode = '', appId = '' } = appInfo();
    const params = { ...ids, uid, version, versionCode, appId, platfromId: '1', timeStamp: Date.now() };
    const answer = withNumbers(await get<RuleAnswer | null>(url, { ...params, timeout: CLASS_PATIENCE_MS }));
    const rules = rulesIn(answer);
    if (!rules) {
      DoubleCloudLog.info(`获取课中规则_失败_options:${JSON.stringify(params)},res:${JSON.stringify(answer)}`);
      if (answer?.errNo) return false;
      throw new Error('the rules of the class cannot be read');
    }
    DoubleCloudLog.debug('获取课中规则结果:', rules.cfg);
    await this.writeFile(rules.cfg, CloudRulesTmpKey.Course);
    const others = (readRules() ?? [getLocalRules()]).slice(-2);
    // `removeCourseRules` removes the first of three groups. So an empty group stands in for missing before-class
    // rules.
    writeRules([rules, ...(others.length < 2 ? [{}] : []), ...others]);
    DoubleCloudLog.info('获取课中规则_结束');
    return true;
  }

  /** Called when a class is left. Never fails. */
  async removeCourseRules(): Promise<void> {
    try {
      const rules = readRules();
      if (!rules || rules.length <= 2) return;
      writeRules(rules.slice(1));
      await this.file.wirteRulesFile([], CloudRulesTmpKey.Course);
      DoubleCloudLog.info('删除课中规则');
    } catch (error) {
      DoubleCloudLog.error('removeCourseRules error', error);
    }
  }

  /** Writes the copy for the native parts. The client itself works without it. */
  private async writeFile(entries: RuleEntry[] = [], type: CloudRulesTmpKey): Promise<void> {
    try {
      await this.file.wirteRulesFile(entries, type);
    } catch (error) {
      const time = type === CloudRulesTmpKey.Course ? '课中' : '课前';
      DoubleCloudLog.error(`${time}双云规则写入错误:`, messageOf(error));
    }
  }
}

export const doubleCloud = DoubleCloudRules.getInstance();
