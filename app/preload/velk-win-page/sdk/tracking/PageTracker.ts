import type { DataPage } from './DataPoolManager';
import { debugConsole } from './DebugConsole';
import { platformOf } from './deviceFacts';
import { getHitTargets, getVisibleTargets, type Target } from './elements';
import type { TrackCore } from './TrackCore';
import type { TrackTestTool } from './TrackTestTool';
import { DataType, type Fields, type StageEntry, tracked, type TrackRule } from './types';

const VISION_CHECK_MS = 250;

/** A page that the app has cached counts as the page it is a copy of. */
export function pageIdOf(
  { pathname, hash }: Pick<Location, 'pathname' | 'hash'>,
  agent: string,
  path?: string,
): string {
  const id = hash ? `${pathname}#${path || '/'}` : path || pathname;
  const copy = /([^/]+)\/([^/]+)-\w{8}-hycache\.html/.exec(id);
  if (!copy || !['iphone', 'ipad'].includes(platformOf(agent))) return id.replace(/-\w{8}-hycache/, '');
  return `/static/hy/${copy[1]}/${copy[2]}.html${id.slice(copy.index + copy[0].length)}`;
}

const keyOf = ({ id, vdQueryIndex }: Omit<Target, 'element'>): string => `${id}-${vdQueryIndex}`;

/** Turns what happens in the page into events: shown and hidden, clicks, elements that come into view and leave it. */
export class PageTracker {
  route = '';
  private $cp: DataPage | undefined;
  /** Elements, by key, that were last reported as in sight. */
  private readonly visionCache = new Set<string>();
  /** Elements that have had their one view. */
  private readonly viewCache = new Set<string>();
  private visionCheckTimerID: ReturnType<typeof setTimeout> | undefined;
  private isShown: boolean | undefined;
  private startTime: number | undefined;

  constructor(
    private readonly $sm: TrackCore,
    private readonly $qa: TrackTestTool,
  ) {}

  init(): void {
    this.parseUrl();
    this.$cp = this.$sm.$dm.appendDataPage(this.route);
    this.visionCheck();
    // A script in the head runs before there is a body.
    (document.body ?? document).addEventListener('click', this.eventHandler(), true);
    const report = (): void => (document.hidden ? this.onHide() : this.onShow());
    report();
    document.addEventListener('visibilitychange', report);
    const pageFunctions = { fePageResume: () => this.onShow(), fePagePause: () => this.onHide() };
    for (const name of ['fePageResume', 'fePagePause'] as const) {
      const earlier = tracked[name];
      tracked[name] = (...values) => {
        pageFunctions[name]();
        return earlier?.(...values);
      };
    }
  }

  /** The data page stays the same, so that rules can read what happened on earlier routes. */
  parseUrl(path?: string): void {
    this.route = pageIdOf(location, navigator.userAgent, path);
    if (this.$cp) this.$cp.pid = this.route;
  }

  onShow(): void {
    if (this.isShown) return;
    this.isShown = true;
    this.pageRecord('h5_pso', '$PageShow');
    this.startTime = Date.now();
  }

  onHide(): void {
    if (this.isShown === false) return;
    this.isShown = false;
    this.pageRecord('h5_ph', '$PageHide', { event_duration: Date.now() - (this.startTime ?? Date.now()) || 1 });
  }

  eventHandler() {
    return ({ target }: Event): void => debugConsole.guarded('click error ', () => this.click(target as Element));
  }

  visionCheck(): void {
    this.clearVisionCheckTimer();
    this.visionCheckTimerID = setTimeout(() => {
      if (this.route && !document.hidden) debugConsole.guarded('visionCheck error ', () => this.lookForViews());
      this.visionCheck();
    }, VISION_CHECK_MS);
  }

  clearVisionCheckTimer = (): void => clearTimeout(this.visionCheckTimerID);
  clearViewCache = (): void => this.viewCache.clear();

  private pageRecord(segment: string, name: string, more?: Fields): void {
    debugConsole.guarded(`${name} error `, () => {
      const entry = this.$qa.begin(segment, name);
      this.$sm.$composer.composeBuiltin({ name, pageUUID: this.route, ...more }, this.$cp, this.$qa, entry);
    });
  }

  private click(clicked: Element): void {
    const { $composer } = this.$sm;
    const ids = $composer.getSuspecteds(this.route, 'click');
    const rules = $composer.getRulesByEt(this.route, 'click');
    if (this.$qa.isActive && !ids.some((id) => rules.has(id))) return;
    const target = getHitTargets(ids, clicked);
    if (!target) return;
    const entries = (rules.get(target.id) ?? []).map(({ ln }) => this.$qa.begin('h5_c', ln));
    const { vdIdx, vdList } = target.element.dataset;
    const ext: Fields = { ...target.element.dataset };
    if (vdIdx !== undefined && vdList !== undefined) ext.vdItem = vdList[Number(vdIdx)] ?? {};
    const recorded = entries.map((entry) => this.$qa.sendQaLogNext(entry));
    this.record('click', target.id, ext, recorded);
  }

  private lookForViews(): void {
    const { $composer } = this.$sm;
    const types = ['viewShow', 'viewHide'];
    const rules = new Map(types.flatMap((type) => [...$composer.getRulesByEt(this.route, type)]));
    const ids = new Set(types.flatMap((type) => $composer.getSuspecteds(this.route, type)));
    if (ids.size === 0) return;
    const { hit, unhit, noDomList } = getVisibleTargets([...ids]);
    for (const target of hit) this.follow(target, true, rules.get(target.id));
    for (const target of unhit) this.follow(target, false, rules.get(target.id));
    for (const id of noDomList) this.visionCache.delete(keyOf({ id, vdQueryIndex: 0 }));
  }

  private follow(target: Target, isInSight: boolean, rules: TrackRule[] = []): void {
    const key = keyOf(target);
    for (const { act, et, ln } of rules) {
      if (act === 'view' && !this.viewCache.has(key)) {
        this.viewCache.add(key);
        this.checkVisible(target, et, ln, rules.length);
      } else if (act === 'vision' && isInSight !== this.visionCache.has(key)) {
        this.visionCache[isInSight ? 'add' : 'delete'](key);
        this.checkVisible(target, isInSight ? 'viewShow' : 'viewHide', ln, rules.length);
      }
    }
  }

  /** One stage entry serves all `count` view rules of the element. */
  private checkVisible({ id, element }: Target, type: string, name: string, count: number): void {
    const entry = this.$qa.begin('h5_v', name);
    for (let more = 1; more < count; more++) this.$qa.sendActiveQaLog(entry);
    this.record(type, id, { ...element.dataset }, Array<StageEntry>(count).fill(entry));
  }

  private record(ty: string, id: string, ext: Fields, entries: StageEntry[]): void {
    if (!this.$cp) throw new Error('$cp do not exist.');
    const event = this.$sm.$dm.setData(DataType.Event, { ty, id, pid: this.route, t: Date.now(), ext }, this.$cp);
    this.$sm.$composer.compose(event, this.$cp, this.$qa, entries);
  }
}
