// How a framed page comes, the same for all frames: what does not show itself in time has failed, for whatever reason.
import { ref } from 'vue';

const LONGEST_LOAD_MS = 20_000;
/** For the page to draw itself behind the mask. */
const SETTLE_MS = 300;

/** The school's pages all have a div; an error page of its servers has none. Pages of other origins cannot be looked into. */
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

  /** For the frame's "load". */
  loaded(frame: HTMLIFrameElement): void {
    if (!isUsable(frame)) return this.fail();
    if (this.loading.value) this.wait(SETTLE_MS, () => (this.loading.value = false));
  }

  /** For the frame's "error": it has been refused, or nobody answers. */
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
