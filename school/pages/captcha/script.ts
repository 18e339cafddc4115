// The puzzle captcha as a page loads it: a plain script that defines one constructor.
import { style } from './style';
import { PICTURE, PIECE, type Puzzle, PUZZLE_PATH } from './wire';

/**
 * `currentScript` is set only while the script itself is running, so the address is worked out
 * here and not in a method. It is relative to the script's own address, not to the page's.
 */
const service = new URL(PUZZLE_PATH, (document.currentScript as HTMLScriptElement).src);
const FARTHEST = PICTURE.width - PIECE;
const keySteps: Partial<Record<string, number>> = { ArrowLeft: -5, ArrowRight: 5 };

const markup = `<style>${style}</style>
<dialog aria-label="安全验证">
  <header><b>安全验证</b><button class="close" aria-label="关闭验证">×</button></header>
  <div class="scene"><div class="piece"></div></div>
  <div class="track">拖动滑块，把拼图放进缺口
    <div class="knob" role="slider" aria-label="拼图滑块" aria-valuemax="${FARTHEST}" tabindex="0" autofocus>→</div>
  </div>
  <footer><output></output><button class="another">换一张</button></footer>
</dialog>`;

/** `ret` is 0 if the puzzle was solved, and 2 if it was closed. */
interface Result {
  ret: number;
  ticket?: string;
  randstr?: string;
}

/**
 * `show` builds the dialog and `pose` fetches a puzzle. Dragging or the keys then change `left`,
 * and `submit` sends it. The answer leads either to `end`, which reports to the page, or back to
 * `pose` with a new puzzle.
 */
class PuzzleCaptcha {
  /** Has its own shadow root, so that the page's styles do not affect it. */
  private readonly box = document.createElement('puzzle-captcha').attachShadow({ mode: 'open' });
  /** Undefined while the service is being asked. */
  private puzzle: Puzzle | undefined;
  /**
   * Distance of the piece from the picture's left edge in pixels, a whole number from 0 to
   * `FARTHEST`. `moveTo` keeps it in step with what is drawn.
   */
  private left = 0;

  constructor(
    _anchor: Element,
    _appId: string,
    private readonly callback: (result: Result) => void,
  ) {}

  show(): void {
    this.box.innerHTML = markup;
    document.body.append(this.box.host);
    const dialog = this.part('dialog') as HTMLDialogElement;
    // The dialog's cancel event comes from the Escape key, which therefore counts as closing, too.
    dialog.oncancel = this.part('.close').onclick = () => this.end({ ret: 2 });
    this.part('.another').onclick = () => void this.pose();
    for (const grip of [this.part('.piece'), this.part('.knob')]) grip.onpointerdown = (down) => this.drag(grip, down);
    this.part('.knob').onkeydown = ({ key }) => {
      if (key === 'Enter') void this.submit();
      else if (this.puzzle) this.moveTo(this.left + (keySteps[key] ?? 0));
    };
    dialog.showModal();
    void this.pose();
  }

  destroy(): void {
    this.box.host.remove();
  }

  private part(selector: string): HTMLElement {
    return this.box.querySelector(selector)!;
  }

  private end(result: Result): void {
    // The player may close the dialog while an answer is on its way. The box is then already out
    // of the page, and the late result is dropped instead of calling back a second time.
    if (!this.box.host.isConnected) return;
    this.destroy();
    this.callback(result);
  }

  private async ask<T>(body?: URLSearchParams): Promise<T | undefined> {
    // Without a puzzle, dragging, arrow keys and `submit` do nothing, so a position cannot be sent
    // twice. After a failure it stays that way until another puzzle is asked for.
    this.puzzle = undefined;
    this.part('dialog').ariaBusy = 'true';
    try {
      const answer = await fetch(service, { method: body ? 'POST' : 'GET', body, signal: AbortSignal.timeout(10_000) });
      return (await answer.json()) as T;
    } catch {
      this.part('output').textContent = '网络不太好，换一张试试';
      return undefined;
    }
  }

  private async pose(note = ''): Promise<void> {
    this.part('output').textContent = note;
    this.moveTo(0);
    const puzzle = await this.ask<Puzzle>();
    if (!puzzle) return;
    this.puzzle = puzzle;
    this.part('.scene').style.backgroundImage = `url("${puzzle.picture}")`;
    Object.assign(this.part('.piece').style, { top: `${puzzle.top}px`, backgroundImage: `url("${puzzle.piece}")` });
    this.part('dialog').ariaBusy = 'false';
  }

  private moveTo(left: number): void {
    this.left = Math.round(Math.min(Math.max(left, 0), FARTHEST));
    this.part('dialog').style.setProperty('--left', `${this.left}px`);
    this.part('.knob').ariaValueNow = String(this.left);
  }

  private drag(grip: HTMLElement, { pointerId, clientX }: PointerEvent): void {
    if (!this.puzzle) return;
    // Keeps the point that was gripped under the pointer. With `left` at 40 and a press at 300,
    // the origin is 260, and moving to 330 gives 70.
    const origin = clientX - this.left;
    // Moves keep arriving here even when the pointer slips off the grip.
    grip.setPointerCapture(pointerId);
    grip.onpointermove = (move) => this.moveTo(move.clientX - origin);
    grip.onpointerup = grip.onpointercancel = () => {
      grip.onpointermove = grip.onpointerup = grip.onpointercancel = null;
      void this.submit();
    };
  }

  private async submit(): Promise<void> {
    // A mere click on the knob at its starting place is not sent as an attempt.
    if (!this.puzzle || this.left === 0) return;
    // The id is read before `ask` clears the puzzle. Without any answer, the message from `ask`
    // stays and no new puzzle is fetched.
    const pass = await this.ask<Omit<Result, 'ret'>>(new URLSearchParams({ id: this.puzzle.id, left: `${this.left}` }));
    if (pass?.ticket) this.end({ ret: 0, ...pass });
    else if (pass) await this.pose('差一点点，再试一次吧');
  }
}

// The login SDK's settings contain this name.
Object.assign(window, { TencentCaptcha: PuzzleCaptcha });
