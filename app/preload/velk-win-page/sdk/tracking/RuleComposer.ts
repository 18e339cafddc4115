/*
 * Fetches the version file of a project from the rule host, then takes its rules from the stored
 * copy or from the file that the version names. The rules are indexed by page and event type, and
 * an event that meets a rule's conditions becomes a record for the core's logger. Two gates order
 * the work: `composerReady` holds events until rules are in use, and `running` holds finished
 * records while sending is paused. The test tool is told about the progress of a record along the
 * way.
 */
import type { DataPage } from './DataPoolManager';
import { debugConsole } from './DebugConsole';
import { ReadyGate } from './ReadyGate';
import { ask } from './request';
import { compare, preprocessRules, type RuleIndex } from './rules';
import { settings } from './settings';
import type { TrackCore } from './TrackCore';
import type { TrackTestTool } from './TrackTestTool';
import { type EventRecord, type Fields, parsed, type StageEntry, tracked, type TrackRule } from './types';
import { ruleHostFile } from './WebPlatform';

interface RuleFile {
  rules: TrackRule[];
}

type Version = Partial<Record<'fileName' | 'md5' | 'plat' | 'logUrl' | 'conVersion', string>>;

/** The rule host wraps some of its answers in `data`. */
const content = <Content>(answer: unknown): Content => ((answer as Fields).data ?? answer) as Content;

/** Loads the project's rules, and makes records of the events that they name. */
export class RuleComposer {
  rulesMap: RuleIndex = new Map();
  private readonly composerReady = new ReadyGate();
  /** Closed while sending is paused. */
  private readonly running = ReadyGate.opened();

  constructor(private readonly core: TrackCore) {}

  /** If the rules cannot be loaded or read, the page works without them until it is reloaded. */
  update(): void {
    // An empty rule set still opens `composerReady`, so waiting callbacks run and simply find no
    // rule.
    if (this.core.$config.get().useLocalRules) return this.use({ rules: [] });
    this.load().catch((error: unknown) => debugConsole.error('load rules error', error));
  }

  ready = (callback: () => void): void => this.composerReady.ready(callback);

  getRulesByEt = (page: string, et: string): Map<string, TrackRule[]> =>
    this.rulesMap.get(page)?.get(et)?.rules ?? new Map<string, TrackRule[]>();

  getSuspecteds = (page: string, et: string): string[] => [...(this.rulesMap.get(page)?.get(et)?.ids ?? [])];
  /** @offered */
  isSuspected = (page: string, et: string, id: string): boolean => this.getSuspecteds(page, et).includes(id);

  /** `entries` holds one stage entry for each rule of the element. */
  compose(event: EventRecord, page: DataPage, qa: TrackTestTool, entries: StageEntry[]): void {
    this.ready(() => {
      const rules = this.getRulesByEt(event.pid, event.ty).get(event.id);
      if (!rules) return;
      // Stages advance one by one. An entry that began at `SegT` '1' becomes '2' here, '3' once
      // the conditions hold and '4' when the fields are collected, so a tester can see where a
      // record stopped.
      const advanced = entries.map((entry) => qa.sendQaLogNext(entry));
      // Entries belong to rules by position. A rule without an entry gets `{}`, which the test
      // tool passes on without a report.
      rules.forEach((rule, n) => this.handleRule(event, rule, page, qa, advanced[n] ?? {}));
    });
  }

  handleRule(event: EventRecord, rule: TrackRule, page: DataPage, qa: TrackTestTool, entry: StageEntry): void {
    const { $dm } = this.core;
    const conditions = rule.cds.filter((condition) => condition?.tar);
    // A rule that has no usable condition passes, because `every` is true for an empty list.
    if (!conditions.every(({ tar, s, c }) => compare($dm.getData(tar, page), s, c))) return;
    const held = qa.sendQaLogNext(entry);
    const fields = rule.fs.filter((field) => field?.fr).map(({ fr, to }) => [to, $dm.getData(fr, page)] as const);
    const { gid } = qa.sendQaLogNext(held);
    const { ln: name, lnc, act } = rule;
    // The rule's own fields are spread last, so a field whose `to` is `name` or `act` replaces the
    // value given here.
    this.sendLog({ name, t: event.t, lnc, act, pageUUID: page.pid, gid, ...Object.fromEntries(fields) });
  }

  /** Records that the page was shown or hidden. */
  composeBuiltin(record: Fields, page: DataPage | undefined, qa: TrackTestTool, entry: StageEntry): void {
    if (!this.core.$config.get().buildInTraking) return;
    // Taken before the wait, so the record keeps the moment of the event even if the gate opens
    // later.
    const t = Date.now();
    this.core.sendGate.ready(() => {
      const { gid } = qa.sendQaLogNext(entry);
      this.sendLog({ pageUUID: page?.pid ?? '', act: 'view', t, gid, ...record });
    });
  }

  sendLog(record: Fields): void {
    const { $dm, $logger } = this.core;
    // The merge happens when the gate lets the record through, so a paused record gets the global
    // and common fields of that later moment. Its own fields win over both.
    this.running.ready(() => $logger.send({ ...$dm.$global, ...$dm.$common, ...record }));
  }

  stop = (): void => this.running.close();
  start = (): void => this.running.open();

  private use(file: RuleFile): void {
    this.rulesMap = preprocessRules(file);
    this.composerReady.open();
  }

  private async load(): Promise<void> {
    const { $config, $platform } = this.core;
    const { zpID = '', ruleDomain, env } = $config.get();
    const version = content<Version>(await ask({ url: ruleHostFile(ruleDomain, zpID, env) }));
    // Done before the check below, so a project with no published rules still gets its `plat`, and
    // its `sendGate` is opened if `__bd_zpID` is set.
    this.adopt(version);
    const { fileName, md5 } = version;
    if (!fileName || !md5) return debugConsole.info('配置未发布');

    const key = `${zpID}_cache_rules`;
    const cached = parsed($platform.getStore(key)) as { md5?: string; data: RuleFile } | undefined;
    // The stored `md5` is compared with the published one, not computed from the content. The
    // array check rejects a stored copy of another shape.
    if (cached?.md5 === md5 && Array.isArray(cached.data?.rules)) {
      this.use(cached.data);
      return debugConsole.info('已加载并使用缓存配置');
    }
    const data = content<RuleFile>(await ask({ url: fileName }));
    this.use(data);
    debugConsole.info('已加载并使用远程配置');
    // Stored after `use`, so a file on which preprocessing throws does not reach the cache.
    $platform.setStore(key, JSON.stringify({ md5, data }));
    debugConsole.info('配置已缓存');
  }

  private adopt({ conVersion, plat: published, logUrl }: Version): void {
    const { $config, $dm, sendGate } = this.core;
    if (conVersion) $dm.setGlobal({ conVersion });
    // A `plat` that is already set wins. Otherwise the first app mark found in the user agent
    // decides, then the published value, then the default.
    if (!$dm.$global.plat) {
      const app = Object.entries(settings.apps).find(([mark]) => navigator.userAgent.includes(mark));
      const plat = app?.[1] ?? (published || 'orvoWAP');
      $config.set({ plat });
      $dm.setGlobal({ plat });
    }
    if (!tracked.__bd_zpID) return;
    // The address must be set before the gate opens, because held records are sent at once and the
    // logger reads the address at that moment.
    if (logUrl && $config.get().env !== 'development') $config.set({ logUrl });
    sendGate.open();
  }
}
