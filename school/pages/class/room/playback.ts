import { ref } from 'vue';
import { ANSWER_WITHIN_MS, type Signal, Signals } from '../wire';

const STEP_MS = 200;

/** The clock of a lesson that the room plays by itself. It waits for the pupil at each question. */
export class Playback {
  readonly position = ref(0);
  readonly isPaused = ref(false);
  private next = 0;
  private waitsUntil = 0;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly script: readonly Signal[],
    private readonly pace: number,
    /** Called for each signal in its turn. The clock waits until it has finished. */
    private readonly play: (signal: Signal) => void | Promise<void>,
  ) {}

  start(): void {
    this.timer = setTimeout(() => void this.step(), STEP_MS);
  }

  stop(): void {
    clearTimeout(this.timer);
    this.next = this.script.length;
  }

  toggle(): void {
    this.isPaused.value = !this.isPaused.value;
  }

  answered(): void {
    this.waitsUntil = 0;
  }

  private async step(): Promise<void> {
    if (!this.isPaused.value && performance.now() >= this.waitsUntil) await this.advance();
    if (this.next < this.script.length) this.start();
  }

  private async advance(): Promise<void> {
    const until = this.position.value + STEP_MS * this.pace;
    while (this.next < this.script.length && this.script[this.next].data.at <= until) {
      const signal = this.script[this.next++];
      const isQuestion = signal.sig_no === Signals.question;
      if (isQuestion) this.waitsUntil = performance.now() + ANSWER_WITHIN_MS;
      this.position.value = signal.data.at;
      await this.play(signal);
      if (isQuestion) return;
    }
    this.position.value = until;
  }
}
