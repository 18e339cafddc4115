import { FULL_SCREEN_EVENTS } from './protocol';

/** Follows which page of the window is in full screen, and ends what the window does not want. */
export class FullScreen {
  /** The page that is entering full screen. `isCalledBack`: it must leave again as soon as it is there. */
  private entering: { name: string; isCalledBack: boolean } | undefined;
  /** The page that is in full screen as far as the client knows; "" for none. */
  private told = '';
  /** The page that this document last saw in full screen; "" once it has seen the end. */
  private heard = '';
  /** The client knows of the full screen from the page itself, which will also report the end. */
  private isOwnWord = false;

  constructor(
    /** Returns the name of the page that this frame holds, or "". */
    private readonly pageIn: (frame: Element | null) => string,
    private readonly tell: (what: 'fullscreen' | 'unwanted-fullscreen', name: string) => void,
  ) {}

  listen(): void {
    for (const name of FULL_SCREEN_EVENTS) document.addEventListener(name, () => this.changed());
  }

  /** The page has been allowed to enter full screen. */
  begin(name: string): void {
    this.entering = { name, isCalledBack: false };
  }

  /**
   * Ends the full screen of the named page, or of any page if there is no name. `hasLeft` means that the page has left
   * by itself: it is then not told to leave, since it may be entering full screen again.
   */
  end(name?: string, hasLeft = false): void {
    const present = this.pageIn(document.fullscreenElement);
    // `exitFullscreen` fails if the page is leaving already, which does no harm.
    if (present && (name ?? present) === present) {
      document.exitFullscreen().catch(() => {});
      // If the window keeps its size, as a maximised one may, the browser does not tell the page.
      if (!hasLeft) this.tell('unwanted-fullscreen', present);
      // On a display the full screen ends only when the client takes the window out of it.
      this.tell('fullscreen', (this.told = ''));
    }
    if (this.entering && (name ?? this.entering.name) === this.entering.name) this.entering.isCalledBack = true;
  }

  /**
   * Called when the page itself reports that it is in full screen. This document may not have noticed: if the client
   * made the window full screen while the page's last full screen was ending, the browser never ends that one here.
   */
  entered(name: string): void {
    const { entering } = this;
    if (entering?.name === name && entering.isCalledBack) return this.tell('unwanted-fullscreen', name);
    if (this.heard !== name || this.told === name || entering?.name !== name) return;
    this.isOwnWord = true;
    this.tell('fullscreen', (this.told = name));
  }

  private changed(): void {
    const name = this.pageIn(document.fullscreenElement);
    const before = this.heard;
    this.heard = name;
    const isCalledBack = name !== '' && this.entering?.isCalledBack;
    // A page may have entered and left before this document hears of it. The client must know, since the window has lost
    // its state. The late end of an earlier full screen looks different: then the page may be entering the next one.
    if (!name && !before && this.entering) this.tell('fullscreen', this.entering.name);
    if (name || !before) this.entering = undefined;
    if (name || !this.isOwnWord) this.tell('fullscreen', name);
    this.told = name;
    this.isOwnWord = false;
    if (isCalledBack) this.end();
  }
}
