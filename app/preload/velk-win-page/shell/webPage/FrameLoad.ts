// The loading of a framed page. A page that does not appear in time has failed, whatever the reason.
import { ref } from 'vue';

const LONGEST_LOAD_MS = 20_000;
/** Time for the page to draw itself behind the mask. */
const SETTLE_MS = 300;

/**
 * All pages of the school contain a div, but its servers' error pages do not. Pages of other origins cannot be read.
 */
const isUsable = ({ contentDocument }: HTMLIFrameElement): boolean =>
  !contentDocument || Boolean(contentDocument.querySelector('body div'));

export class FrameLoad {
  readonly loading = ref(true);
  readonly failed = ref(false);
  private timer: number | undefined;

  constructor(private readonly onFail?: () => void) {}

  begin(): void {
    this.loading.value = true;
    this.failed.value = false;
    this.wait(LONGEST_LOAD_MS, () => this.fail());
  }

  /** Handles the frame's "load" event. */
  loaded(frame: HTMLIFrameElement): void {
    if (!isUsable(frame)) return this.fail();
    if (this.loading.value) this.wait(SETTLE_MS, () => (this.loading.value = false));
  }

  /** Handles the frame's "error" event: the page refuses to be framed, or cannot be reached. */
  fail(): void {
    if (this.failed.value) return;
    this.end();
    this.failed.value = true;
    this.onFail?.();
  }

  end(): void {
    clearTimeout(this.timer);
    this.loading.value = false;
  }

  private wait(ms: number, then: () => void): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(then, ms);
  }
}
