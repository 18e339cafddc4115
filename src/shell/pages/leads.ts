import type { Protocol } from 'devtools-protocol';
import type { Notice, Pipe } from '../browser/pipe';
import type { Documents, PageDocument } from '../documents';
import { Emitter } from '../events';
import { isLockedIn } from '../inBrowser/contentPolicy';
import { has, kindOf, may } from '../rights';
import type { Page } from './page';

/** Who takes a page to its next document: the client, the page itself, one of its frames, or a stranger's frame. */
export type Leader = 'client' | 'page' | 'frame' | 'stranger';

/** A document has asked for a frame's next document. */
interface Ask {
  url: string;
  leader: Leader;
  /** A stranger has chosen the address. */
  byStranger: boolean;
  at: number;
}

/** A frame is on its way to another document. */
export interface Lead {
  /** The browser's id of the navigation, of its request and of the document that it brings. */
  readonly id: string;
  readonly page: Page;
  readonly leader: Leader;
  readonly byStranger: boolean;
  /** Where the request for the document has gone last. */
  url: string;
  /** The last address at which a stranger's server got the request. It may have sent the request elsewhere. */
  sentTo?: string;
  /** The server wants the document to be in a sandbox. */
  isSandboxed?: boolean;
}

/** What is known of a frame, whichever document it holds. */
interface Frame {
  parent?: string;
  /** The latest is the last. */
  asked: Ask[];
  coming?: Lead;
  /** The navigation that has brought the present document, and the session that has told of it. */
  loader?: { id: string; session: string };
  /** The present document is the browser's error page. */
  hasFailed?: boolean;
  /** A stranger has brought the present document. */
  isBrought: boolean;
  /** The same of the document to which the client is about to take the frame back. */
  wasBrought?: boolean;
}

interface LeadsEvents {
  /** A document wants to take the page elsewhere, perhaps only to another part of the present document. */
  asked: [page: Page, url: string, leader: Leader];
  begun: [lead: Lead];
  arrived: [page: Page, frame: Notice<'Page.frameNavigated'>['frame']];
  /** The page shows another part of its document. */
  moved: [page: Page, url: string];
}

/** A stranger may ask for several documents within one moment, and each of them may begin. */
const MOST_ASKED = 10;
/** A document whose address nobody has asked for may be due to a slightly different one, but not for longer. */
const ASKED_LASTS_MS = 10_000;
/** A page's history is much shorter. Only a stranger who wants the first addresses to be forgotten brings more. */
const MOST_ADDRESSES = 1000;

const withoutHash = (url: string): string => url.split('#', 1)[0];

/**
 * Knows who leads each frame to its next document, and who has led it to the present one. A stranger chooses the
 * address, and with it perhaps what a page of the school does. So a document that a stranger has brought has no more
 * rights than the stranger, nor has what it opens. The same holds for everything within a stranger's document.
 */
export class Leads extends Emitter<LeadsEvents> {
  private readonly frames = new Map<string, Frame>();
  /**
   * The addresses of the school to which strangers have led pages and their frames. Their history may lead there again,
   * and then a page's frames are new ones.
   */
  private readonly addresses = { pages: new WeakMap<Page, Set<string>>(), frames: new WeakMap<Page, Set<string>>() };

  constructor(
    pipe: Pipe,
    private readonly documents: Documents,
    pageOf: (session: string) => Page | undefined,
  ) {
    super();
    pipe.on('Page.frameAttached', ({ frameId, parentFrameId }, session) => {
      if (pageOf(session)) this.frame(frameId).parent = parentFrameId;
    });
    pipe.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }, session) => {
      const page = pageOf(session);
      // A new window is no matter of the frame.
      if (page && !/^new/.test(disposition)) this.ask(page, frameId, url, session);
    });
    pipe.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }, session) => {
      const page = pageOf(session);
      if (!page || /sameDocument/i.test(navigationType)) return;
      const lead = { id: loaderId, page, url, ...this.leaderTo(page, frameId, withoutHash(url), navigationType) };
      this.frame(frameId).coming = lead;
      if (frameId === page.targetId) this.emit('begun', lead);
    });
    pipe.on('Network.loadingFailed', ({ requestId }) => {
      for (const frame of this.frames.values()) if (frame.coming?.id === requestId) frame.coming = undefined;
    });
    pipe.on('Page.frameNavigated', ({ frame }, session) => {
      const page = pageOf(session);
      if (page) this.arrive(page, frame, session);
    });
    pipe.on('Page.navigatedWithinDocument', ({ frameId, url }, session) => {
      const page = pageOf(session);
      if (page && this.documents.ofFrame(frameId)?.isBrought) this.remember(page, frameId, url);
      if (page?.targetId === frameId) this.emit('moved', page, url);
    });
    pipe.on('Page.frameDetached', ({ frameId, reason }) => {
      if (reason === 'remove') this.forget(frameId);
    });
  }

  /** Whether a stranger has brought the frame's present document, or one around it. */
  isBrought(page: Page, frameId: string): boolean {
    const frame = this.frames.get(frameId);
    if (frameId === page.targetId) return frame?.isBrought ?? false;
    const around = this.documents.ofFrame(frame?.parent);
    return !frame || !around || frame.isBrought || !may(around, 'bring');
  }

  /** What takes the frame to its next document, until the browser has reported that document. */
  coming(frameId: string): Lead | undefined {
    const coming = this.frames.get(frameId)?.coming;
    return coming && this.documents.ofFrame(frameId)?.loader !== coming.id ? coming : undefined;
  }

  /** The navigation that has brought the frame's present document. A session knows only those since its beginning. */
  loaderOf(frameId: string, session: string): string | undefined {
    const loader = this.frames.get(frameId)?.loader;
    return loader?.session === session ? loader.id : undefined;
  }

  /** Whether a stranger leads the frame to this address, as the next document or by a redirect on the way there. */
  isLedByStranger(frameId: string, url: string): boolean {
    const coming = this.coming(frameId);
    return coming !== undefined && (coming.byStranger || ![undefined, url].includes(coming.sentTo));
  }

  /**
   * Called when a frame asks this address for its next document. The window's document must know before the next one
   * opens web sockets, since only it sees them.
   */
  asks(frameId: string, url: string): void {
    const coming = this.coming(frameId);
    if (!coming || !has(kindOf(url, coming.page), 'connectAsPupil')) return;
    const { window, name, targetId } = coming.page;
    const { origin } = new URL(url);
    if (this.isLedByStranger(frameId, url)) window.shell('brings', name, origin, frameId === targetId);
    else if (frameId === targetId && this.frame(frameId).isBrought) window.shell('brings', name, '', true);
  }

  /** Called when the request for a frame's next document is sent to this address. */
  sent(frameId: string, url: string): void {
    const coming = this.coming(frameId);
    if (!coming) return;
    coming.url = url;
    if (coming.page.isProtected && !has(kindOf(url, coming.page), 'redirect')) coming.sentTo = url;
  }

  /**
   * Called when the client moves such a request to another address. Whoever has named a foreign address has also chosen
   * the page of the school to which the client moves it. The school's old addresses without encryption are its own.
   */
  moved(frameId: string, from: string, to: string): void {
    const coming = this.coming(frameId);
    if (coming && coming.leader !== 'client' && has(kindOf(to, coming.page), 'call'))
      this.sent(frameId, from.replace(/^http:/, 'https:'));
  }

  /** Called when the frame's next document is about to come. Its server may put it into a sandbox. */
  answered(frameId: string, headers: Protocol.Fetch.HeaderEntry[] = []): void {
    const coming = this.coming(frameId);
    const isPolicy = ({ name }: Protocol.Fetch.HeaderEntry): boolean => /^content-security-policy$/i.test(name);
    if (coming) coming.isSandboxed = headers.some((header) => isPolicy(header) && isLockedIn(header.value));
  }

  /** Called before the client loads a page again only because it has left its address. */
  takesBack(page: Page, wasBrought: boolean): void {
    this.frame(page.targetId).wasBrought = wasBrought;
  }

  /** Whether the page now shows the school or the client, and so has something to protect. */
  isAtSchool(page: Page): boolean {
    const document = this.documents.ofFrame(page.targetId);
    return page.isProtected && document !== undefined && has(document.kind, 'fillWindow');
  }

  /** Who the document of a session is as the leader of the page around it. */
  leaderIn(page: Page, session: string): Leader {
    return session === page.session || !this.isAtSchool(page) ? 'page' : this.frameLeader(this.askerIn(session));
  }

  /** Whether a stranger has brought no document of this address's origin, which could do its work now. */
  isClean(url: string): boolean {
    const { origin } = new URL(url);
    const isComing = ([id, { coming }]: [string, Frame]): boolean =>
      coming !== undefined && this.isLedByStranger(id, coming.url) && coming.url.startsWith(`${origin}/`);
    return !this.documents.hasBrought(origin) && ![...this.frames].some(isComing);
  }

  forget(frameId: string): void {
    this.frames.delete(frameId);
    for (const [inner, { parent }] of this.frames) if (parent === frameId) this.forget(inner);
  }

  private frame(id: string): Frame {
    const frame = this.frames.get(id) ?? { asked: [], isBrought: false };
    this.frames.set(id, frame);
    return frame;
  }

  private ask(page: Page, frameId: string, url: string, session: string): void {
    const { asked } = this.frame(frameId);
    const by = this.askerIn(session, frameId);
    const byStranger = !by || !may(by, 'bring');
    const leader = by?.frameId === frameId || !this.isAtSchool(page) ? 'page' : this.frameLeader(by);
    asked.push({ url: withoutHash(url), leader, byStranger, at: performance.now() });
    if (asked.length > MOST_ASKED) asked.shift();
    if (frameId === page.targetId) this.emit('asked', page, url, leader);
  }

  private frameLeader = (document: PageDocument | undefined): Leader =>
    document && may(document, 'leadPage') ? 'frame' : 'stranger';

  /**
   * Documents of one origin share a session. If the frame's own document is among them, it is taken for the one that
   * asks, since most documents navigate by themselves. Returns nothing if the document has gone already.
   */
  private askerIn(session: string, frameId?: string): PageDocument | undefined {
    const documents = this.documents.ofSession(session);
    const own = documents.find((document) => document.frameId === frameId);
    return own ?? documents.find(({ isBrought }) => !isBrought) ?? documents[0];
  }

  private leaderTo(page: Page, frameId: string, url: string, type: string): Pick<Lead, 'leader' | 'byStranger'> {
    const frame = this.frame(frameId);
    const { asked, isBrought, hasFailed, wasBrought = false } = frame;
    const isTop = frameId === page.targetId;
    const present = this.documents.ofFrame(frameId);
    // The browser's error page is nobody's document. Only who has led the frame to the failed address counts then.
    const isAtStranger = isBrought || (present !== undefined && !hasFailed && !may(present, 'bring'));
    const by = (leader: Leader, byStranger: boolean): Pick<Lead, 'leader' | 'byStranger'> => ({
      leader,
      byStranger: byStranger && page.isProtected,
    });
    if (/^reload/.test(type)) return by(isTop && page.loads.isOwed() ? 'client' : 'page', isAtStranger);
    if (/^(history|restore)/.test(type)) {
      const known = this.addressesOf(page, frameId);
      return by('page', isAtStranger || known.size >= MOST_ADDRESSES || known.has(url));
    }
    const ask = asked.findLast((one) => one.url === url);
    if (isTop && page.loads.isOwed() && (!ask?.byStranger || withoutHash(page.url()) === url)) {
      frame.wasBrought = undefined;
      return by('client', wasBrought);
    }
    if (ask) return by(ask.leader, ask.byStranger);
    const recent = asked.filter(({ at }) => performance.now() - at < ASKED_LASTS_MS);
    const stranger = recent.find(({ byStranger }) => byStranger) ?? recent.find(({ leader }) => leader === 'stranger');
    return by(stranger?.leader ?? 'page', isAtStranger || stranger?.byStranger === true);
  }

  private arrive(page: Page, arrived: Notice<'Page.frameNavigated'>['frame'], session: string): void {
    const { id, parentId, loaderId, url, unreachableUrl } = arrived;
    const frame = this.frame(id);
    for (const [inner, { parent }] of this.frames) if (parent === id) this.forget(inner);
    const { coming } = frame;
    // The first blank document of a frame comes without a navigation.
    if (coming && coming.id === loaderId) frame.isBrought = coming.byStranger || coming.sentTo !== undefined;
    frame.parent = parentId;
    frame.loader = { id: loaderId, session };
    frame.hasFailed = unreachableUrl !== undefined;
    if (frame.isBrought) this.remember(page, id, url);
    // The school has chosen this address as well.
    else this.addressesOf(page, id).delete(withoutHash(url));
    if (id === page.targetId) this.emit('arrived', page, arrived);
  }

  private addressesOf(page: Page, frameId: string): Set<string> {
    const all = frameId === page.targetId ? this.addresses.pages : this.addresses.frames;
    const known = all.get(page) ?? new Set();
    all.set(page, known);
    return known;
  }

  private remember(page: Page, frameId: string, url: string): void {
    // The address of a document that a page has made itself contains the page's origin.
    const { origin } = new URL(url);
    if (!has(kindOf(origin, page), 'call')) return;
    const known = this.addressesOf(page, frameId);
    if (known.size < MOST_ADDRESSES) known.add(withoutHash(url));
  }
}
