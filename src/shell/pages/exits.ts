import type { Notice, Pipe } from '../browser/pipe';
import { MAIL } from '../inBrowser/protocol';
import { has, kindOf } from '../rights';
import type { Targets } from '../targets';
import type { RequestDecision } from '../types';
import type { Lead } from './leads';
import type { Page } from './page';

interface Exit {
  /** The browser's id of the navigation that a click has begun. */
  clicked?: string;
  clickedAt: number;
  /** The address of the part of its document to which the page has gone last without a stranger. */
  part?: string;
  /** The parts to which strangers want to take it, and when they have asked. Several may come before it is back. */
  strange: Map<string, number>;
  /** The address to which the page must return, and whether a stranger has brought it there. */
  home?: { url: string; isBrought: boolean };
}

/** How long a click counts for pages that redirect by themselves, as a payment page does on the way to the bank. */
const CLICK_LASTS_MS = 10_000;

/** The page itself may want to go to the same part later. */
const STRANGE_LASTS_MS = 5000;

const isWeb = (url: string): boolean => /^https?:/i.test(url);
const withoutHash = (url: string): string => url.split('#', 1)[0];
/** With this answer the page stays what it is. */
const STAY: RequestDecision = { respond: { status: 204 } };

/**
 * Decides where the documents of a page may take it. A window has neither an address bar nor a way back, so it shows
 * only the school and the client's own pages. A view over a class may show a stranger's page, and that page may go
 * where it wants. A stranger's frame can take no page anywhere.
 */
export class Exits {
  private readonly exits = new WeakMap<Page, Exit>();
  /** Addresses of links that open a new window. The browser begins to load them before the window is refused. */
  private readonly refused = new Set<string>();

  constructor(
    private readonly pipe: Pipe,
    private readonly targets: Targets,
    /** The page stays where it is. If the person has clicked, the address may be opened in their own browser. */
    private readonly turnedAway: (page: Page, url: string, isClick: boolean) => void,
  ) {
    const { leads } = targets;
    pipe.on('Page.frameRequestedNavigation', ({ url, disposition }, session) => {
      // A click with the middle button, Ctrl or Shift. The browser does not say whether a stranger's script made it.
      if (/^new/.test(disposition)) this.opensWindow({ url, userGesture: false, windowFeatures: [] }, session);
      // An address that was just refused as a new window may still be shown in a frame.
      else this.refused.delete(withoutHash(url));
    });
    pipe.on('Page.windowOpen', (notice, session) => this.opensWindow(notice, session));
    pipe.on('Network.requestWillBeSent', ({ requestId, frameId, type, hasUserGesture }) => {
      const page = type === 'Document' && hasUserGesture && this.guarded(frameId);
      if (page) Object.assign(this.of(page), { clicked: requestId, clickedAt: performance.now() });
    });
    leads.on('asked', (page, url, leader) => {
      // A change of the fragment alone causes no request that could be refused, and may take the page to another part.
      if (!url.includes('#') || withoutHash(url) !== withoutHash(page.url())) return;
      const { strange } = this.of(page);
      const now = performance.now();
      for (const [part, at] of strange) if (part === url || now - at > STRANGE_LASTS_MS) strange.delete(part);
      if (leader === 'stranger') strange.set(url, now);
    });
    leads.on('moved', (page, url) => {
      const exit = this.of(page);
      const isStrange = performance.now() - (exit.strange.get(url) ?? -Infinity) <= STRANGE_LASTS_MS;
      if (!isStrange) return void (exit.part = url);
      const own = exit.part ?? withoutHash(url);
      // Without a "#", the page would load again.
      pipe.tell('Page.navigate', { url: own.includes('#') ? own : `${own}#` }, page.session);
      this.turnedAway(page, url, false);
    });
    leads.on('begun', (lead) => this.beginsElsewhere(lead));
    leads.on('arrived', (page, { url, urlFragment = '', unreachableUrl = url }) => {
      const { home } = this.of(page);
      Object.assign(this.of(page), { home: undefined, part: url + urlFragment, strange: new Map() });
      if (!home || isWeb(unreachableUrl)) return;
      leads.takesBack(page, home.isBrought);
      page.load(home.url).catch(() => {});
    });
  }

  /** Called for the request of a page's next document, before anything else is decided about it. */
  refuse({ request, frameId }: Notice<'Fetch.requestPaused'>): RequestDecision {
    const page = this.guarded(frameId);
    if (!page) return this.refused.delete(request.url) ? { fail: 'a new window' } : undefined;
    return this.targets.leads.coming(frameId)?.leader === 'stranger'
      ? this.turnAway(page, request.url, false)
      : undefined;
  }

  /** Called for the same request when its address is the final one. */
  refuseAddress({ request, frameId }: Notice<'Fetch.requestPaused'>): RequestDecision {
    const { leads } = this.targets;
    const page = this.guarded(frameId);
    if (!page || has(kindOf(request.url, page), 'fillWindow')) return undefined;
    const lead = leads.coming(frameId);
    const isGround = page.window.page === page;
    if (!isGround && (lead?.leader === 'client' || !leads.isAtSchool(page))) return undefined;
    if (lead?.leader !== 'client') return this.turnAway(page, request.url, this.isClick(page, lead));
    this.turnedAway(page, request.url, false);
    return { fail: 'not an address of the school' };
  }

  /**
   * Called when a frame goes to a "mailto:" address. A stranger cannot open the person's mail program. Other addresses do
   * not count: every server can redirect to the one that the browser loads instead, with any text behind it.
   */
  writeMail({ request: { url }, frameId }: Notice<'Fetch.requestPaused'>): RequestDecision {
    const page = this.targets.pageOfFrame(frameId);
    const address = decodeURIComponent(url.slice(MAIL.length));
    const mayOpen = /^mailto:/i.test(address) && !this.targets.leads.isLedByStranger(frameId, url);
    if (page) this.turnedAway(page, address, mayOpen);
    return STAY;
  }

  private turnAway(page: Page, url: string, isClick: boolean): RequestDecision {
    this.turnedAway(page, url, isClick);
    return STAY;
  }

  private isClick(page: Page, lead: Lead | undefined): boolean {
    const { clicked, clickedAt } = this.of(page);
    return lead?.leader === 'frame' || clicked === lead?.id || performance.now() - clickedAt < CLICK_LASTS_MS;
  }

  /** Addresses such as "about:blank" cause no request. A page that goes there is stopped, or taken back. */
  private beginsElsewhere({ page, url, leader }: Lead): void {
    if (isWeb(url) || /^mailto:/i.test(url)) return;
    const { leads } = this.targets;
    const isOwn = /^(about:blank|blob:)/.test(url) && leader !== 'stranger';
    if (isOwn || !leads.isAtSchool(page)) return;
    // The browser itself refuses a "data:" address, and stopping would also end the requests of the page.
    if (!url.startsWith('data:')) this.pipe.tell('Page.stopLoading', undefined, page.session);
    this.of(page).home = { url: page.url(), isBrought: leads.isBrought(page, page.targetId) };
    this.turnedAway(page, url, false);
  }

  private opensWindow(
    { url, userGesture, windowFeatures }: Omit<Notice<'Page.windowOpen'>, 'windowName'>,
    session: string,
  ): void {
    const page = this.targets.pageOfSession(session);
    if (!page || !page.isProtected || !isWeb(url)) return;
    if (windowFeatures.includes('noopener')) this.refused.add(withoutHash(url));
    const isGround = page.window.page === page;
    const isStrangers = this.targets.leads.leaderIn(page, session) === 'stranger';
    this.turnedAway(page, url, isGround && (userGesture || !isStrangers));
  }

  private of(page: Page): Exit {
    const exit = this.exits.get(page) ?? { clickedAt: -Infinity, strange: new Map() };
    this.exits.set(page, exit);
    return exit;
  }

  /** Returns the page if the frame is its top frame and there is something to protect. */
  private guarded(frameId: string | undefined): Page | undefined {
    const page = this.targets.pageOfFrame(frameId);
    return page && page.targetId === frameId && page.isProtected ? page : undefined;
  }
}
