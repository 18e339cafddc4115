import { type DataPage, entryOf } from './DataPoolManager';
import { debugConsole } from './DebugConsole';
import { platformOf } from './deviceFacts';
import { elementsOf, getHitTargets, isTargetInViewport, type Target } from './elements';
import type { TrackCore } from './TrackCore';
import type { TrackTestTool } from './TrackTestTool';
import { DataType, type Fields, type StageEntry, tracked, type TrackRule } from './types';

const VISION_CHECK_MS = 250;

/** Returns the page's id. A copy that the app has cached gets the id of the original page. */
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

/** For each element id, indexes into the list of elements with that id. */
type Places = Map<string, Set<number>>;

const placesOf = (cache: Places, id: string): Set<number> => entryOf(cache, id, () => new Set());

/** Turns what happens in the page into events: shown and hidden, clicks, elements that come into view and leave it. */
export class PageTracker {
  route = '';
  private $cp: DataPage | undefined;
  /** Elements that were last reported as in sight. */
  private readonly visionCache: Places = new Map();
  /** Elements whose first view has been reported. */
  private readonly viewCache: Places = new Map();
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
    const duration = this.startTime && Date.now() - this.startTime;
    this.pageRecord('h5_ph', '$PageHide', { event_duration: duration || 1 });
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
    const changes = [...ids].flatMap((id) => this.changesOf(id, rules.get(id)));
    for (const target of changes) if (target.isInSight) this.follow(target, true, rules.get(target.id));
    for (const target of changes) if (!target.isInSight) this.follow(target, false, rules.get(target.id));
  }

  /**
   * Returns the elements that have something to report. This loop takes nearly all the time that tracking costs a page.
   */
  private changesOf(id: string, rules: TrackRule[] = []) {
    const [viewed, inSight] = [placesOf(this.viewCache, id), placesOf(this.visionCache, id)];
    const [isOnce, isRepeated] = ['view', 'vision'].map((kind) => rules.some(({ act }) => act === kind));
    const elements = elementsOf(id);
    const { length } = elements;
    if (length === 0) inSight.delete(0);
    // Reading the window's size takes as long as measuring an element, so it is read once.
    const size = { innerWidth, innerHeight };
    const changes: (Target & { isInSight: boolean })[] = [];
    for (let place = 0; place < length; place++) {
      const isNew = isOnce && !viewed.has(place);
      if (!isNew && !isRepeated) continue;
      const element = elements[place];
      const isInSight = isTargetInViewport(element.getBoundingClientRect(), size);
      if (isNew || isInSight !== inSight.has(place)) changes.push({ element, id, vdQueryIndex: place, isInSight });
    }
    return changes;
  }

  private follow(target: Target, isInSight: boolean, rules: TrackRule[] = []): void {
    const { id, vdQueryIndex: place } = target;
    const [viewed, inSight] = [placesOf(this.viewCache, id), placesOf(this.visionCache, id)];
    for (const { act, et, ln } of rules) {
      if (act === 'view' && !viewed.has(place)) {
        viewed.add(place);
        this.checkVisible(target, et, ln, rules.length);
      } else if (act === 'vision' && isInSight !== inSight.has(place)) {
        inSight[isInSight ? 'add' : 'delete'](place);
        this.checkVisible(target, isInSight ? 'viewShow' : 'viewHide', ln, rules.length);
      }
    }
  }

  /** All `count` rules of the element share one stage entry. */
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
