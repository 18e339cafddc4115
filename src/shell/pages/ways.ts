import type { Notice, Pipe } from '../browser/pipe';
import { isEntitled, LOCAL_HOST, nameOfBlank } from '../inBrowser/protocol';
import type { Targets } from '../targets';
import type { RequestDecision } from '../types';
import type { Page } from './page';

/** Who takes a page to another document: the client, the page itself, a frame of the school's or a stranger's frame. */
type Leader = 'client' | 'page' | 'frame' | 'stranger';

interface Way {
  /** The last navigation that the page's documents have asked for. */
  asked?: { url: string; leader: Leader };
  /** The browser's id of the navigation that a click has begun. */
  clicked?: string;
  clickedAt: number;
  /** The present navigation. Its redirects count as its leader's doing, too. */
  present?: { id: string; leader: Leader; isClick: boolean };
  /** A stranger takes the page to another fragment of its address. */
  moved?: { to: string; from: string };
  /** The address to which the page must return, and whether a stranger has brought it there. */
  home?: { url: string; isBrought: boolean };
}

/** How long a click counts for pages that redirect by themselves, as a payment page does on the way to the bank. */
const CLICK_LASTS_MS = 10_000;

const isWeb = (url: string): boolean => /^https?:/i.test(url);
const withoutHash = (url: string): string => url.split('#', 1)[0];
/** With this answer the page stays what it is. */
const STAY: RequestDecision = { respond: { status: 204 } };

/**
 * Decides where the documents of a page may take it. A window has neither an address bar nor a way back, so it shows
 * only the school and the client's own pages. A view over a class may show a stranger's page, and that page may go
 * where it wants. A stranger's frame can take no page anywhere.
 */
export class Ways {
  private readonly ways = new WeakMap<Page, Way>();
  /** Addresses of links that open a new window. The browser begins to load them before the window is refused. */
  private readonly refused = new Set<string>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    /** The page stays where it is. If the person has clicked, the address may be opened in their own browser. */
    private readonly turnedAway: (page: Page, url: string, isClick: boolean) => void,
  ) {
    pipe.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }, session) => {
      // A click with the middle button, Ctrl or Shift. The browser does not say whether a stranger's script made it.
      if (/^new/.test(disposition)) return this.opensWindow({ url, userGesture: false, windowFeatures: [] }, session);
      // An address that was just refused as a new window may still be shown in a frame.
      this.refused.delete(withoutHash(url));
      const page = this.guarded(frameId);
      if (!page) return;
      const leader = this.leaderIn(page, session);
      this.of(page).asked = { url: withoutHash(url), leader };
      // A change of the fragment alone causes no request that could be refused, and may take the page to another part.
      const isWithin = url.includes('#') && withoutHash(url) === withoutHash(page.url());
      if (leader === 'stranger' && isWithin) this.of(page).moved = { to: url, from: page.url() };
    });
    pipe.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      const page = this.guarded(frameId);
      const moved = page && this.of(page).moved;
      if (!page || moved?.to !== url) return;
      this.of(page).moved = undefined;
      // Without a "#", the page would load again.
      const back = moved.from.includes('#') ? moved.from : `${moved.from}#`;
      pipe.tell('Page.navigate', { url: back }, page.session);
      this.turnedAway(page, url, false);
    });
    pipe.on('Network.requestWillBeSent', ({ requestId, frameId, type, hasUserGesture }) => {
      const page = type === 'Document' && hasUserGesture && this.guarded(frameId);
      if (page) Object.assign(this.of(page), { clicked: requestId, clickedAt: performance.now() });
    });
    pipe.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      const page = this.guarded(frameId);
      if (page && !/sameDocument/i.test(navigationType)) this.beginsElsewhere(page, url);
    });
    pipe.on('Page.frameNavigated', ({ frame: { id, url, unreachableUrl = url } }) => {
      const page = this.guarded(id);
      const home = page && this.of(page).home;
      if (!page || !home) return;
      this.of(page).home = undefined;
      if (isWeb(unreachableUrl)) return;
      targets.leads.takesBack(id, home.isBrought);
      page.load(home.url).catch(() => {});
    });
    pipe.on('Page.windowOpen', (notice, session) => this.opensWindow(notice, session));
  }

  /** Called for the request of a page's next document, before anything else is decided about it. */
  refuse({ request, frameId, networkId, requestId }: Notice<'Fetch.requestPaused'>): RequestDecision {
    const page = this.guarded(frameId);
    if (!page) return this.refused.delete(request.url) ? { fail: 'a new window' } : undefined;
    const way = this.of(page);
    const id = networkId ?? requestId;
    if (way.present?.id !== id) {
      const leader = page.loads.isOwed() ? 'client' : way.asked?.url === request.url ? way.asked.leader : 'page';
      const isClick = leader === 'frame' || way.clicked === id || performance.now() - way.clickedAt < CLICK_LASTS_MS;
      way.present = { id, leader, isClick };
      way.asked = undefined;
    }
    return way.present.leader === 'stranger' ? this.turnAway(page, request.url, false) : undefined;
  }

  /** Called for the same request when no hook sends it elsewhere. */
  refuseAddress({ request, frameId }: Notice<'Fetch.requestPaused'>): RequestDecision {
    this.targets.leads.sent(frameId, request.url);
    const page = this.guarded(frameId);
    if (!page || this.shows(page, request.url)) return undefined;
    const { leader, isClick } = this.of(page).present!;
    const isGround = page.window.page === page;
    if (!isGround && (leader === 'client' || !this.isAtSchool(page))) return undefined;
    if (leader !== 'client') return this.turnAway(page, request.url, isClick);
    this.turnedAway(page, request.url, false);
    return { fail: 'not an address of the school' };
  }

  /** Called when a frame goes to a "mailto:" address. A stranger cannot open the person's mail program. */
  writeMail(frameId: string, address: string): RequestDecision {
    const page = this.targets.pageOfFrame(frameId);
    if (page) this.turnedAway(page, address, !this.targets.leads.isLedByStranger(frameId, address));
    return STAY;
  }

  private turnAway(page: Page, url: string, isClick: boolean): RequestDecision {
    this.turnedAway(page, url, isClick);
    return STAY;
  }

  /** Addresses such as "data:" cause no request. A page that goes there is stopped, or taken back. */
  private beginsElsewhere(page: Page, url: string): void {
    if (isWeb(url) || /^mailto:/i.test(url) || nameOfBlank(url)) return;
    const leader = this.of(page).asked?.leader ?? 'page';
    const isOwn = /^(about:blank|blob:)/.test(url) && leader !== 'stranger';
    if (isOwn || !this.isAtSchool(page)) return;
    this.pipe.tell('Page.stopLoading', undefined, page.session);
    this.of(page).home = { url: page.url(), isBrought: this.targets.leads.isBrought(page, page.targetId) };
    this.turnedAway(page, url, false);
  }

  private opensWindow(
    { url, userGesture, windowFeatures }: Omit<Notice<'Page.windowOpen'>, 'windowName'>,
    session: string,
  ): void {
    const page = this.targets.pageOfSession(session);
    if (!page || page.hosts.length === 0 || !isWeb(url)) return;
    if (windowFeatures.includes('noopener')) this.refused.add(withoutHash(url));
    const isGround = page.window.page === page;
    this.turnedAway(page, url, isGround && (userGesture || this.leaderIn(page, session) !== 'stranger'));
  }

  private of(page: Page): Way {
    const way = this.ways.get(page) ?? { clickedAt: -Infinity };
    this.ways.set(page, way);
    return way;
  }

  /** Returns the page if the frame is its top frame. Pages without `hosts` have nothing to protect. */
  private guarded(frameId: string | undefined): Page | undefined {
    const page = this.targets.pageOfFrame(frameId);
    return page && page.targetId === frameId && page.hosts.length > 0 ? page : undefined;
  }

  private shows = (page: Page, url: string): boolean =>
    isEntitled(url, [LOCAL_HOST, ...page.hosts, ...page.serviceHosts]);

  /** Whether the page now shows the school or the client. Documents of different origins never share a session. */
  private isAtSchool(page: Page): boolean {
    return this.targets.documents.ofSession(page.session).some(({ origin }) => this.shows(page, origin));
  }

  private leaderIn(page: Page, session: string): Leader {
    if (session === page.session || !this.isAtSchool(page)) return 'page';
    const { documents } = this.targets;
    return documents.ofSession(session).some(documents.mayCall) ? 'frame' : 'stranger';
  }
}
