/** Shorter waits for data are not reported, since every seek causes one. */
const SHORTEST_WAIT_MS = 500;

/**
 * Tells when the pictures of a video begin to move, and when they stand still because data are missing. It looks at the
 * pictures, since the element already reports that it plays while it waits for the first segments of a playlist.
 */
export class PictureFlow {
  private isFlowing = false;
  /** Runs while a picture is due and has not come. */
  private expected?: { from: number; frame: number; timer: number };

  constructor(
    private readonly video: HTMLVideoElement,
    private readonly tell: (isFlowing: boolean) => void,
    signal: AbortSignal,
  ) {
    const handlers = {
      play: () => this.expect(),
      seeking: () => this.expect(),
      waiting: () => this.expect(),
      timeupdate: () => this.hasMovedUnseen() && this.flows(),
      pause: () => this.settle(),
      emptied: () => this.settle(),
      ended: () => {
        this.settle();
        this.isFlowing = false;
      },
    };
    for (const [name, handler] of Object.entries(handlers)) video.addEventListener(name, handler, { signal });
    signal.addEventListener('abort', () => this.settle());
  }

  /** Reports at once that the pictures stand still. While the video is loaded again, the element itself is silent. */
  interrupt(): void {
    this.settle();
    this.isFlowing = false;
    this.tell(false);
  }

  private expect(): void {
    this.settle();
    const { video } = this;
    if (video.paused) return;
    const waits = (): void => {
      this.isFlowing = false;
      this.tell(false);
    };
    this.expected = { from: video.currentTime, frame: 0, timer: window.setTimeout(waits, SHORTEST_WAIT_MS) };
    this.awaitFrame(this.expected);
  }

  private awaitFrame(expected: NonNullable<typeof this.expected>): void {
    expected.frame = this.video.requestVideoFrameCallback(() => {
      const { seeking, readyState, HAVE_FUTURE_DATA } = this.video;
      if (seeking || readyState < HAVE_FUTURE_DATA) this.awaitFrame(expected);
      else this.flows();
    });
  }

  /** The browser does not report frames to hidden pages. */
  private hasMovedUnseen(): boolean {
    const { seeking, currentTime } = this.video;
    return this.expected !== undefined && !seeking && currentTime > this.expected.from + 0.1;
  }

  private flows(): void {
    this.settle();
    if (this.isFlowing) return;
    this.isFlowing = true;
    this.tell(true);
  }

  private settle(): void {
    clearTimeout(this.expected?.timer);
    if (this.expected) this.video.cancelVideoFrameCallback(this.expected.frame);
    this.expected = undefined;
  }
}
