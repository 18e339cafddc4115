import type { Pipe } from '../browser/pipe';
import { type Documents, NO_ORIGIN, type PageDocument } from '../documents';
import { isEntitled } from '../inBrowser/protocol';
import { isCourseware } from '../session/addresses';
import type { Page } from './page';

/** The navigation of a frame that has begun last. */
interface Navigation {
  id: string;
  page: Page;
  byStranger: boolean;
  /** The last address at which a stranger's server got the request. It may have sent the request elsewhere. */
  sentTo?: string;
}

/** What is known of a frame, whichever document it holds. */
interface Frame {
  parent?: string;
  /** The last addresses to which documents have sent the frame, and whether a stranger did. The latest is the last. */
  asked: { url: string; byStranger: boolean }[];
  coming?: Navigation;
  /** A stranger has brought the present document. */
  isBrought: boolean;
  /** The same of the document to which the client is about to take the frame back. */
  wasBrought?: boolean;
}

/** A navigation begins at once when a document asks for it, so only the last few are needed. */
const MOST_ASKED = 10;
/** A page's history is much shorter. Only a stranger who wants the first addresses to be forgotten brings more. */
const MOST_ADDRESSES = 1000;

const withoutHash = (url: string): string => url.split('#', 1)[0];

/**
 * Knows who has led each frame to its document. A stranger chooses the address, and with it perhaps what a page of the
 * school does. So a document that a stranger has brought is itself a stranger: it may not speak to the client, and
 * what it opens has been brought by a stranger, too. The same holds for everything within a stranger's document.
 */
export class Leads {
  private readonly frames = new Map<string, Frame>();
  /**
   * The addresses of the school to which strangers have led pages and their frames. Their history may lead there again,
   * and then a page's frames are new ones.
   */
  private readonly addresses = { pages: new WeakMap<Page, Set<string>>(), frames: new WeakMap<Page, Set<string>>() };
  /** The origins of these addresses, in all pages. */
  private readonly origins = new Set<string>();

  constructor(
    pipe: Pipe,
    private readonly documents: Documents,
    pageOf: (session: string) => Page | undefined,
  ) {
    pipe.on('Page.frameAttached', ({ frameId, parentFrameId }, session) => {
      if (pageOf(session)) this.frame(frameId).parent = parentFrameId;
    });
    pipe.on('Page.frameRequestedNavigation', ({ frameId, url }, session) => {
      const page = pageOf(session);
      if (!page) return;
      const frame = this.frame(frameId);
      const ask = { url: withoutHash(url), byStranger: this.isAskedByStranger(page, session, frameId) };
      frame.asked = [...frame.asked.slice(1 - MOST_ASKED), ask];
    });
    pipe.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }, session) => {
      const page = pageOf(session);
      if (!page || /sameDocument/i.test(navigationType)) return;
      const byStranger = this.isBegunByStranger(page, frameId, withoutHash(url), navigationType);
      this.frame(frameId).coming = { id: loaderId, page, byStranger };
    });
    pipe.on('Page.frameNavigated', ({ frame: { id, parentId, loaderId, url } }, session) => {
      const page = pageOf(session);
      if (!page) return;
      const frame = this.frame(id);
      for (const [inner, { parent }] of this.frames) if (parent === id) this.forget(inner);
      frame.parent = parentId;
      // The first blank document of a frame comes without a navigation.
      const { coming } = frame;
      if (coming && coming.id === loaderId) frame.isBrought = coming.byStranger || coming.sentTo !== undefined;
      if (frame.isBrought) this.remember(page, id, url);
      // The school has chosen this address as well.
      else this.addressesOf(page, id).delete(withoutHash(url));
    });
    pipe.on('Page.navigatedWithinDocument', ({ frameId, url }, session) => {
      const page = pageOf(session);
      if (page && this.documents.ofFrame(frameId)?.isBrought) this.remember(page, frameId, url);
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
    return !frame || !around || frame.isBrought || this.isStranger(around);
  }

  /** Whether a stranger leads the frame to this address, as the next document or by a redirect on the way there. */
  isLedByStranger(frameId: string, url: string): boolean {
    const coming = this.frames.get(frameId)?.coming;
    return coming !== undefined && (coming.byStranger || ![undefined, url].includes(coming.sentTo));
  }

  /** Called when the request for a frame's next document is sent to this address. */
  sent(frameId: string, url: string): void {
    const coming = this.frames.get(frameId)?.coming;
    if (!coming || coming.page.hosts.length === 0) return;
    const { hosts, serviceHosts } = coming.page;
    if (!isEntitled(url, [...hosts, ...serviceHosts]) && !isCourseware(new URL(url).origin)) coming.sentTo = url;
  }

  /** Called before the client loads a page again only because it has left its address. */
  takesBack(frameId: string, wasBrought: boolean): void {
    this.frame(frameId).wasBrought = wasBrought;
  }

  /** Whether strangers have brought no document of this address's origin, which could have had it do their work. */
  isClean = (url: string): boolean => !this.origins.has(new URL(url).origin);

  isStranger({ page, origin, isBrought }: PageDocument): boolean {
    return isBrought || !(isEntitled(origin, page.hosts) || isCourseware(origin));
  }

  /** Whether a stranger's document is in this frame of a page, and so only a part of what the page shows. */
  isStrangersFrame(page: Page, frameId: string): boolean {
    const document = this.documents.ofFrame(frameId);
    return frameId !== page.targetId && (!document || this.isStranger(document));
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

  private addressesOf(page: Page, frameId: string): Set<string> {
    const all = frameId === page.targetId ? this.addresses.pages : this.addresses.frames;
    const known = all.get(page) ?? new Set();
    all.set(page, known);
    return known;
  }

  private remember(page: Page, frameId: string, url: string): void {
    // The address of a document that a page has made itself contains the page's origin.
    const { origin } = new URL(url);
    if (!isEntitled(origin, page.hosts)) return;
    this.origins.add(origin);
    const known = this.addressesOf(page, frameId);
    if (known.size < MOST_ADDRESSES) known.add(withoutHash(url));
  }

  /**
   * Documents of one origin share a session. If the frame's own document is among them, it is taken for the one that
   * asks, since most documents navigate by themselves.
   */
  private isAskedByStranger(page: Page, session: string, frameId: string): boolean {
    const present = this.documents.ofFrame(frameId);
    if (present?.session === session) return this.isStranger(present);
    const askers = this.documents.ofPage(page).filter((document) => document.session === session);
    return askers.every((document) => this.isStranger(document));
  }

  private isBegunByStranger(page: Page, frameId: string, url: string, type: string): boolean {
    if (page.hosts.length === 0) return false;
    const frame = this.frame(frameId);
    const { asked, isBrought, wasBrought = false } = frame;
    const present = this.documents.ofFrame(frameId);
    // The browser's error page is nobody's document. Only who has led the frame to the failed address counts then.
    const isAtStranger = isBrought || (present && present.origin !== NO_ORIGIN && this.isStranger(present)) === true;
    if (/^reload/.test(type)) return isAtStranger;
    if (/^(history|restore)/.test(type)) {
      const known = this.addressesOf(page, frameId);
      return isAtStranger || known.size >= MOST_ADDRESSES || known.has(url);
    }
    const ask = asked.findLast((one) => one.url === url);
    if (frameId === page.targetId && page.loads.isOwed() && (!ask?.byStranger || withoutHash(page.url()) === url)) {
      frame.wasBrought = undefined;
      return wasBrought;
    }
    return ask?.byStranger ?? (isAtStranger || asked.some(({ byStranger }) => byStranger));
  }
}
