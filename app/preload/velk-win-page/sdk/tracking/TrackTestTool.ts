/*
 * Finds out whether the page is under test, swaps the device's id for the connect code, and
 * reports the stages of records to the testers' platform. `init` gets the code from the hosting
 * app or from the address, saves the test in storage, and asks the platform for its test points
 * before reports flow. Until that is decided, reports wait in a list. Storage is shared with other
 * pages, so the device's own id is kept beside the code and `endTest` can put it back.
 */
import { postMessageHybrid, type Reply } from '../bridge';
import { debugConsole } from './DebugConsole';
import { ask } from './request';
import { settings } from './settings';
import type { TrackCore } from './TrackCore';
import { parsed, type StageEntry } from './types';

/**
 * `probeNative` never settles without a hosting app, so this limit decides that there is none.
 */
const PROBE_MS = 1000;
const TEST_LASTS_MS = 3 * 60 * 60 * 1000;
const TAP_GAP_MS = 200;
const ID_CHARACTERS = 'ABCDEFGHJKMNPQRSTWXYZabcdefhijkmnprstwxyz2345678';
const BADGE = 'tool-test-status';
const BADGE_STYLE = `position: fixed; top: 0; right: 0; z-index: 10000; padding: 4px 10px; font-size: 14px;
  text-align: center; color: #fff; background: rgba(0, 0, 0, 0.6)`;

type Code = number | string;

interface SavedTest {
  /** The device's own id. */
  i: string;
  curCuid: Code;
  time: string;
}

/** Connects this device to the testers' platform, and reports to it how far each record gets. */
export class TrackTestTool {
  readonly statsQaConfig = { plat: 'h5' };
  readonly getPointsUrl = `${settings.testPlatformOrigin}/krv-track/config-center/sdkGetTagPointsByCuid`;
  readonly sendEventLogUrl = `${settings.testPlatformOrigin}/krv-track/config-center/grabBagReportUrl`;
  readonly qaLogUrl = `${settings.logOrigin}/statlogtj/h5_tool_test`;
  /** The connect code of the running test. */
  curCuid: Code = 0;
  /** The device's own id, which it gets back after the test. */
  lastCuid = '';
  /**
   * True from the moment the platform has accepted the code until `endTest`. A connected code
   * alone does not set it.
   */
  isActive = false;
  tagsPoints: { point_name: string }[] = [];
  /**
   * The log address from before the test, to which `endTest` returns.
   */
  private logUrlCache: string | undefined;
  /** Reports wait here until it is known whether the page is under test. */
  private waiting: StageEntry[] | undefined = [];

  constructor(private readonly core: TrackCore) {}

  /** Does nothing if this page has already joined a test. */
  restoreDeviceId(): void {
    // With a saved test of code 123 and a stored id of '123', this writes back the saved `i`. It
    // has to run before the core reads the stored id.
    if (!this.curCuid && this.savedTest()) this.setCuid(this.ownId());
  }

  async init(): Promise<void> {
    const silence = new Promise<false>((done) => setTimeout(() => done(false), PROBE_MS));
    const isInApp = await Promise.race([this.core.$platform.probeNative(), silence]);
    const code = isInApp ? await this.codeOfApp() : this.codeOfAddress();
    // A code that is missing, zero or not a number starts no test.
    if (code) {
      // Remembered before the next line may replace it.
      this.logUrlCache = this.core.$config.get().logUrl;
      if (!isInApp) this.core.$config.set({ logUrl: this.qaLogUrl });
      this.connect(code);
      // Must follow `connect`, which sets the two ids that are saved here.
      this.storeTestData();
      debugConsole.info('当前已开启QA，连接码为', code, '; 当前上报地址为', this.core.$config.get().logUrl);
      await this.startTest();
    }
    // From now on a report made outside a test is dropped instead of kept.
    this.waiting = undefined;
  }

  createId(): string {
    const character = (): string => ID_CHARACTERS[Math.floor(Math.random() * ID_CHARACTERS.length)];
    // Outside a test the id is empty, and `sendQaLogNext` then ends the chain without further
    // reports.
    return this.isActive ? Array.from({ length: 32 }, character).join('') : '';
  }

  /** Reports the first stage of a record. */
  begin(SegId: string, name: string): StageEntry {
    const entry = { gid: this.createId(), data: { SegId, SegT: '1', name } };
    this.sendActiveQaLog(entry);
    return entry;
  }

  sendActiveQaLog(entry: StageEntry): void {
    if (this.isActive) this.sendQaLog(entry);
    else this.waiting?.push(entry);
  }

  sendQaLogNext({ gid, data }: StageEntry): StageEntry {
    if (!gid || !data) return {};
    // Copies the data, so the earlier entry keeps its stage. '1' becomes '2'.
    const next = { gid, data: { ...data, SegT: String(Number(data.SegT) + 1) } };
    this.sendActiveQaLog(next);
    return next;
  }

  sendQaLog({ gid, data }: StageEntry): void {
    // `TrackCore.init` writes `i` too, perhaps with an id it read before the code was connected,
    // so the code is set again with each report.
    this.core.$dm.setGlobal({ i: String(this.curCuid) });
    const report = { ...data, gid, i: this.curCuid, zpID: this.core.$config.get().zpID };
    ask({ url: this.sendEventLogUrl, method: 'post', data: report }).catch((error: unknown) =>
      debugConsole.error('sendActiveQaLog error', error),
    );
  }

  async startTest(): Promise<void> {
    if (!(await this.requestTagsPoints(this.curCuid, this.core.$config.get().zpID))) return;
    this.isActive = true;
    // `splice(0)` empties the list while handing over its entries, so a later start does not send
    // them twice.
    for (const entry of this.waiting?.splice(0) ?? []) this.sendQaLog(entry);
    this.expirationCounterStatus();
  }

  async requestTagsPoints(cuid: Code, zpid?: string): Promise<boolean> {
    const asked = ask({ url: this.getPointsUrl, method: 'post', data: { cuid, zpid } });
    // A failed request takes the form of a refusal, so both are handled by the branch below.
    const answer = await asked.catch(() => ({ errNo: -1, errStr: 'network error' }));
    const { errNo, errStr, data } = answer as { errNo: number; errStr?: string; data?: TrackTestTool['tagsPoints'] };
    if (errNo !== 0) {
      this.showMsg(errStr);
      return false;
    }
    this.tagsPoints = data ?? [];
    const warning = this.tagsPoints.length === 0 ? ' \n拉取到的测试点集合为空，请留意!' : '';
    // On a first start `isActive` is still false, so success stays silent unless the list of
    // points is empty.
    if (this.isActive || warning) this.showMsg(`设备已与平台连接~${warning}`);
    return true;
  }

  setCuid(code: Code): void {
    // Storage holds text, while the global field keeps the code as it was given.
    this.core.$platform.setStore('cuid', String(code));
    this.core.$dm.setGlobal({ i: code });
  }

  storeTestData(): void {
    const saved: SavedTest = { i: this.lastCuid, curCuid: this.curCuid, time: new Date().toISOString() };
    this.core.$platform.setStore('QAtest', JSON.stringify(saved));
  }

  /** @offered */
  clearTestData = (): void => this.core.$platform.setStore('QAtest', '');

  expirationCounterStatus(show = true): void {
    if (!show) return document.querySelector(`.${BADGE}`)?.remove();
    const badge = Object.assign(document.createElement('div'), { className: BADGE, textContent: '测试中...' });
    badge.style.cssText = BADGE_STYLE;
    document.body.append(badge);
  }

  showMsg(text?: string): void {
    if (text) alert(text);
  }

  /** Looks in the address's query, then in the query inside its fragment. */
  getQueryString = (name: string): string | null =>
    new URLSearchParams(location.search).get(name) ??
    new URLSearchParams(location.hash.replace(/^[^?]*/, '')).get(name);

  // The methods below are for applications that offer testing by hand.

  async start(): Promise<void> {
    this.logUrlCache = this.core.$config.get().logUrl;
    // Keeps the id that `connect` or `check` has already noted. Only without one is it worked out
    // from storage.
    this.lastCuid ||= this.ownId();
    this.storeTestData();
    await this.startTest();
  }

  /** @offered */
  endTest(): void {
    this.isActive = false;
    this.curCuid = 0;
    if (this.lastCuid) this.setCuid(this.lastCuid);
    this.expirationCounterStatus(false);
    this.clearTestData();
    if (this.logUrlCache) this.core.$config.set({ logUrl: this.logUrlCache });
    debugConsole.info('测试结束...');
  }

  /** Five quick taps begin a test, or end it. @offered */
  addEventHandler(): void {
    let [taps, lastTap] = [0, 0];
    let timer: ReturnType<typeof setTimeout> | undefined;
    const count = (): void => {
      // Runs 210 ms after the last tap, so a series of more than five taps also counts once. Taps
      // at 0, 150, 300, 450 and 600 ms are evaluated at 810 ms.
      if (taps >= 5 && !this.isActive) void this.start();
      else if (taps >= 5 && confirm('是否结束此次测试？ \n 若要重新开始测试，请再次点击(摇一摇)五次!')) this.endTest();
      taps = 0;
    };
    document.addEventListener('touchstart', () => {
      // A gap of more than 200 ms starts a new series at 1.
      taps = Date.now() - lastTap <= TAP_GAP_MS ? taps + 1 : 1;
      lastTap = Date.now();
      clearTimeout(timer);
      timer = setTimeout(count, TAP_GAP_MS + 10);
    });
  }

  /** @offered */
  async bindGlobalCuid(): Promise<{ cuid: number; msg: string }> {
    // A cancelled prompt gives null, which ends up as NaN like any text that does not begin with a
    // number.
    const cuid = Number.parseInt(prompt('请输入连接码绑定测试平台') ?? '', 10);
    // eslint-disable-next-line @typescript-eslint/only-throw-error -- Callers show the text as it is.
    if (Number.isNaN(cuid)) throw '连接码不能为空';
    // Connects and saves the code, but does not activate the test. That takes `start`, for example
    // through five taps.
    this.connect(cuid);
    this.storeTestData();
    return { cuid, msg: '绑定成功' };
  }

  /** Continues a saved test unless it is too old. Returns whether it did. */
  check(): boolean {
    const saved = this.savedTest();
    if (!saved) return false;
    // An unreadable time gives NaN, the comparison fails, and the test counts as too old.
    const isYoung = Date.now() - Date.parse(saved.time) < TEST_LASTS_MS;
    if (isYoung) [this.lastCuid, this.curCuid] = [saved.i, saved.curCuid];
    this.setCuid(isYoung ? saved.curCuid : saved.i);
    return isYoung;
  }

  /** @offered */
  isMatchTagsPoints = (name: string): boolean =>
    this.tagsPoints.length === 0 || this.tagsPoints.some(({ point_name }) => point_name === name);

  private savedTest = () => parsed(this.core.$platform.getStore('QAtest')) as SavedTest | undefined;

  /** During a test, which another page may have started, the stored id is the test's code. */
  private ownId(): string {
    const [saved, stored] = [this.savedTest(), this.core.$platform.getStore('cuid') ?? ''];
    // Compared as text because the code may be a number. If the stored id is not the code, it is
    // taken as the device's own.
    return saved && stored === String(saved.curCuid) ? saved.i : stored;
  }

  private connect(code: Code): void {
    // Must be read before `setCuid` overwrites the stored id with the code.
    this.lastCuid = this.ownId();
    this.curCuid = code;
    this.setCuid(code);
  }

  private codeOfApp = (): Promise<Code | undefined> =>
    new Promise((done) => {
      postMessageHybrid('tracker_getTestToolInfo', {}, ({ code, data }: Reply) => {
        const isWanted = Number(code) === 200 && data?.isTrackTest && Number(data.connectCode) !== 0;
        done(isWanted ? (data.connectCode as Code | undefined) : undefined);
      });
    });

  private codeOfAddress(): Code | undefined {
    const isWanted = this.core.$config.get().allowTestByAddress && this.getQueryString('isTrackTest') === '1';
    // The address counts only if the configuration allows it. A missing code becomes NaN, which
    // `init` treats as no test.
    return isWanted ? Number.parseInt(this.getQueryString('connectCode') ?? '', 10) : undefined;
  }
}
