import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { App } from './app/app';
import { displayServer } from './browser/displayServer';
import { earlierBrowserGone } from './browser/earlier';
import { judgeEnd, judgeInstallation } from './browser/failedStart';
import { findBrowser, noteRefusal } from './browser/find';
import { firstColour } from './browser/firstColour';
import { removeShortcutsOf, removeShortcutsSoon } from './browser/icons';
import {
  installApp,
  keepIdentity,
  knownIdentity,
  loseIdentity,
  newOrigin,
  trustIdentity,
  updateApp,
} from './browser/identity';
import { type FoundBrowser, LastBrowser } from './browser/lastBrowser';
import { type Browser, launch } from './browser/launch';
import { HANGS_AFTER_MS } from './browser/patience';
import { BrowserGone, Pipe } from './browser/pipe';
import { refusedBy } from './browser/policies';
import { writePreferences } from './browser/preferences';
import { moveForSnap, profileIn, renewProfile, restoreProfile } from './browser/profile';
import { type Look, lookOf, serveShell } from './browser/shellServer';
import type { LaunchOptions } from './browser/switches';
import { removeWindowButtons } from './browser/windowButtons';
import type { PageDocument } from './documents';
import { Messages } from './messages';
import { Farewells } from './pages/farewells';
import { Exits } from './pages/exits';
import type { Page } from './pages/page';
import { limitPrinting } from './pages/printing';
import { letPagesPlay } from './pages/sound';
import { Plugins } from './plugins';
import { followPresses } from './presses';
import { Remote } from './remote';
import { mayAnywhere } from './rights';
import { Cookies } from './session/cookies';
import { Session } from './session/session';
import { writeCookies } from './session/writeCookies';
import { Dialogs } from './system/dialogs';
import { Displays } from './system/displays';
import { localeForAllNames } from './system/locale';
import { MenuBar } from './system/menu';
import { Network } from './system/network';
import { Power } from './system/power';
import { PageProcesses, Processes } from './system/processes';
import { Shortcuts } from './system/shortcuts';
import { renewSound, watchSoundService } from './system/soundService';
import { System } from './system/system';
import { Traces } from './system/traces';
import { Targets } from './targets';
import type { Host, HostSettings, ProcessFigures } from './types';
import { Desktop } from './windows/desktop';
import { Frames } from './windows/frames';
import { ShellDocuments } from './windows/shellDocuments';
import { Windows } from './windows/windows';

/** For the documents of windows. The browser refuses them every permission that this list does not name. */
const PERMISSIONS = [
  'windowManagement',
  'wakeLockScreen',
  'idleDetection',
  'audioCapture',
  'videoCapture',
  'loopbackNetwork',
] as const;

/** Of a longer host only the end is shown, since that tells whose it is. */
const LONGEST_HOST = 40;

/** A stranger's page chooses its own title. So its boxes name its host, or else the person would take them for ours. */
function titleOfBox(page: Page, asker: PageDocument | undefined): string {
  if (asker && mayAnywhere(asker, 'ask')) return page.title();
  if (!asker || !URL.canParse(asker.origin)) return '此网页显示';
  const { host } = new URL(asker.origin);
  return `${host.length > LONGEST_HOST ? `…${host.slice(-LONGEST_HOST)}` : host} 显示`;
}

/** All parts of the host. They can be used as soon as this file is loaded; calls that need the browser wait for it. */
export class BrowserHost implements Host {
  private readonly pipe = new Pipe();
  private readonly targets = new Targets(this.pipe);
  private readonly traces = new Traces(this.pipe);
  private readonly pageProcesses = new PageProcesses(this.pipe, this.traces);
  private readonly allProcesses = new Processes(this.pipe);
  private browser: Browser | null = null;
  /** The browser's program. */
  private path = '';
  private userAgent = '';
  private buttonsWidth = 0;
  /** Whether the browser has opened a window in this run. */
  private hasOpened = false;
  private origin: Promise<string> = new Promise(() => {});
  /** Resolves when the pages have their permissions. */
  private allowed: Promise<unknown> = Promise.resolve();

  readonly app = new App();
  readonly shortcuts = new Shortcuts();
  readonly menu = new MenuBar();
  readonly displays = new Displays(
    () => this.windows.workplace(),
    () => this.windows.fit(),
  );
  readonly system = new System(this.app);
  readonly power = new Power(this.pipe, async () => {
    const origin = await this.origin;
    await this.allowed;
    return origin;
  });
  readonly messages = new Messages(this.pipe, this.targets, (keys) => this.shortcuts.pressed(keys));
  readonly plugins = new Plugins(this.messages);
  readonly session = new Session(
    this.pipe,
    this.targets,
    this.messages,
    new Cookies(
      this.pipe,
      () => this.livingSession(),
      () => this.profile(),
      () => this.cookieStore(),
    ),
    () => this.livingSession(),
    new Exits(this.pipe, this.targets, (...details) => this.app.emit('turned-away', ...details)),
    // The answer changes nothing: the browser has refused the certificate already.
    (...details) => this.app.emit('certificate-error', ...details, () => {}),
  );
  private readonly frames = new Frames(this.pipe, this.targets);
  private readonly documents = new ShellDocuments(
    this.pipe,
    this.frames,
    () => this.origin,
    this.displays,
    () => {
      if (this.hasOpened) return;
      this.hasOpened = true;
      this.app.claim?.endInheritance();
      trustIdentity(this.profile());
    },
    (error) => {
      const policy = refusedBy(error);
      if (policy) return this.app.fail(noteRefusal(this.lastBrowser(), policy));
      // The browser may have lost the installed app: the next start installs it again. But after a first window it is only
      // slow. And if its files could not be copied, it probably waits for those of another computer's browser.
      if (!this.hasOpened && !this.app.claim?.isInherited) loseIdentity(this.profile());
      this.app.fail(error);
    },
  );
  private readonly desktop: Desktop = new Desktop(this.pipe, (place) =>
    place ? this.displays.around(place) : this.displays.present(),
  );
  readonly windows: Windows = new Windows({
    pipe: this.pipe,
    targets: this.targets,
    farewells: new Farewells(this.pipe, this.targets.documents, this.messages),
    userAgent: () => this.userAgent,
    buttonsWidth: () => this.buttonsWidth,
    fileUrl: (path, search) => this.session.fileUrl(path, search),
    pidOf: (page) => this.pageProcesses.pidOf(page),
    documents: this.documents,
    frames: this.frames,
    desktop: this.desktop,
    readDisplays: (session) => this.displays.read(this.pipe, session),
    attached: async (page) => {
      await Promise.all([this.allowed, this.session.cookies.connect(page.session)]);
    },
    lost: (page, details) => this.app.emit('page-gone', page, details),
    askForPage: async (page, asker, { type, message, given }, mayBeSilenced) => {
      const buttons = type === 'alert' ? ['确定'] : ['确定', '取消'];
      const aside = mayBeSilenced ? '不再提示' : undefined;
      const box = { type: 'question', title: titleOfBox(page, asker), message, buttons, aside, given } as const;
      const { button, text = '' } = await this.dialogs.message(box);
      return { isAccepted: button === 0, text, isLast: button === buttons.length };
    },
    allClosed: () => this.app.windowsClosed(),
  });
  readonly dialogs: Dialogs = new Dialogs(
    () => this.windows.front(),
    () => this.windows.create({ width: 460, height: 400, title: this.app.settings.title }),
    () => this.app.path('home'),
  );
  readonly remote = new Remote(this.pipe, this.windows);
  readonly network = new Network();

  processes = (): Promise<ProcessFigures[]> => this.allProcesses.figures();
  trace = (ms: number): Promise<string> => this.traces.record(ms, this.app.path('temp'));

  /**
   * Takes the data folder and starts the browser, without waiting until it is ready. Returns false when another client
   * holds the folder; that client has heard of this start then.
   */
  async prepare(settings: HostSettings): Promise<boolean> {
    this.app.configure(settings);
    if (!(await this.app.acquire(() => void this.browser?.kill()))) return false;
    const found = findBrowser(settings.browser, this.noteFile());
    this.path = found.path;
    this.app.engineVersion = found.version;
    const { userAgent = '' } = settings;
    this.userAgent = typeof userAgent === 'string' ? userAgent : userAgent();
    // The caller loads the client's modules next. Node.js does that in one go, and could start no browser meanwhile.
    await new Promise<void>((launched) => {
      this.origin = this.raise(found, launched);
      // Everybody who waits for the browser gets its failure. If nobody waits yet, it must not end the process.
      this.origin.catch(() => launched());
    });
    return true;
  }

  /** Called once the client has set itself up: "ready" comes as soon as the browser is there. */
  async start(): Promise<void> {
    await this.origin;
    this.app.begin({
      closeWindows: () => {
        for (const window of this.windows.all()) window.close();
        return this.windows.all().every((window) => window.isDestroyed());
      },
      windowsGone: () => {
        // A client that ends while it starts may open further windows, and each would keep the browser open.
        this.origin = new Promise(() => {});
        return Promise.all(this.windows.all().map((window) => window.whenClosed()));
      },
      closeBrowser: () => this.closeBrowser(),
    });
    this.power.watch(this.app.settings.headless);
    watchSoundService(() => void renewSound(this.pipe).catch(() => {}), this.app.settings.headless);
  }

  private async launchOptions(browser: FoundBrowser, look: Look): Promise<LaunchOptions> {
    const { settings } = this.app;
    const profile = this.profile();
    const ownSettings = join(profile, 'desktop');
    const buttons = removeWindowButtons(ownSettings, settings.headless);
    this.buttonsWidth = buttons.width;
    const [{ port }, locale, server] = await Promise.all([
      serveShell(look),
      localeForAllNames(),
      displayServer(),
      earlierBrowserGone(profile),
    ]);
    this.desktop.bringsBack = settings.headless || server === 'x11';
    return {
      browser,
      profile,
      shellPort: port,
      userAgent: this.userAgent,
      displayServer: server,
      settings,
      env: { ...locale, ...buttons.env, ...firstColour(ownSettings, look.ground) },
    };
  }

  private async raise(found: FoundBrowser, launched: () => void): Promise<string> {
    const { path } = found;
    const { settings } = this.app;
    if (found.isSnap) {
      await earlierBrowserGone(this.profile());
      await moveForSnap(this.app.path('userData'));
    }
    const profile = this.profile();
    restoreProfile(profile);
    const known = knownIdentity(profile);
    const isInstalled = known !== null && !known.isLost;
    if (!isInstalled) this.app.checkSpace();
    const look = lookOf(settings);
    const { claim } = this.app;
    if (claim?.isInherited && (await renewProfile(profile))) claim.endInheritance();
    const options = await this.launchOptions(found, look);
    if (isInstalled) await updateApp(known, look.stamp, options);
    const freshOrigin = newOrigin();
    writePreferences(profile, known?.origin ?? freshOrigin, settings);
    letPagesPlay(this.pipe, this.targets, this.messages);
    limitPrinting(this.pipe, this.targets, this.messages);
    followPresses(this.messages);
    const browser = launch(this.pipe, options, (helper) => this.app.emit('child-gone', helper));
    this.browser = browser;
    launched();
    removeShortcutsSoon(this.app, profile);
    if (isInstalled) this.allow(known.origin);
    const ready = Promise.all([
      // Of frames inside a page, the page's own session tells the same.
      this.pipe.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'iframe', exclude: true }, {}] }),
      this.session.requests.start(),
    ]);
    await ready.catch(async (error: Error) => {
      if (!(error instanceof BrowserGone)) throw error;
      throw await judgeEnd(browser, path, this.lastBrowser(), profile, known !== null);
    });
    void browser.ended.then(async (code) => this.app.browserLost(code, await browser.lastFaults()));
    let identity = known;
    if (!identity || !isInstalled) {
      const fresh = { origin: freshOrigin, stamp: look.stamp };
      identity = await installApp(this.pipe, profile, known, fresh).catch((error: Error) => {
        // The disk may have become full only after the browser was started.
        this.app.checkSpace();
        throw judgeInstallation(error, path, this.lastBrowser());
      });
      this.allow(identity.origin);
      keepIdentity(profile, identity);
    }
    this.lastBrowser().judge('works');
    return identity.origin;
  }

  /**
   * Only the documents of windows get the permissions for devices, and pass them on to the pages that may have them. If
   * everybody had them, the browser would tell each stranger's frame the machine's address in its network.
   */
  private allow(origin: string): void {
    // Pages of the school load course-ware from a server on this machine. `rights.ts` says who may reach it.
    const permission = { name: 'loopback-network' };
    // The browser needs long for this, so the first windows open meanwhile.
    this.allowed = Promise.all([
      this.pipe.send('Browser.setPermission', { permission, setting: 'granted' }),
      this.pipe.send('Browser.grantPermissions', { origin, permissions: [...PERMISSIONS] }),
    ]);
    this.allowed.catch((error: Error) => error instanceof BrowserGone || this.app.fail(error));
  }

  /** Ends the browser, but not this process. After that, a client on another computer may use the data folder. */
  async closeBrowser(): Promise<void> {
    if (!this.browser) return;
    this.app.expectEnd();
    const saved = this.frames.settled().then(() => this.saveCookies());
    await Promise.race([saved.catch(() => {}), pause(HANGS_AFTER_MS, undefined, { ref: false })]);
    await this.browser.close();
    await removeShortcutsOf(this.app, this.profile());
    this.app.claim?.drop();
  }

  /** The browser does not wait for its cookies when it ends. On a slow disk it would lose the latest ones. */
  private async saveCookies(): Promise<void> {
    let session = this.livingSession();
    const targetId = this.frames.ahead();
    // All windows have closed, but a frame for the next one knows the same cookies.
    if (!session && targetId)
      ({ sessionId: session } = await this.pipe.send('Target.attachToTarget', { targetId, flatten: true }));
    if (session) await writeCookies(this.pipe, session, this.profile());
  }

  /** Another browser may be unable to read the cookies, and so may a much newer version. They also go with the app. */
  private cookieStore(): string {
    const known = knownIdentity(this.profile());
    return known && !known.isLost ? `${this.path} ${Number.parseInt(this.app.engineVersion)} ${known.origin}` : '';
  }

  private profile = (): string => profileIn(this.app.path('userData'));
  private lastBrowser = () => new LastBrowser(this.noteFile());
  private noteFile = (): string => join(this.app.path('userData'), 'engine.json');

  /** The protocol session of any living page. */
  private livingSession(): string | null {
    return this.windows.pages().find((page) => page.isUsable())?.session ?? null;
  }
}

/**
 * For the client's start and the control channel. Others use `host` from `@/shell`, which shows the interface alone.
 */
export const browserHost = new BrowserHost();
