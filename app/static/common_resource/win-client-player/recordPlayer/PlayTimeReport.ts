// Tells the school how long the pupil has been watching: every three minutes, and when the pupil stops.
import { getUrlParam } from '@kit/query';
import { LearningLog } from '@kit/widgets/base/globalLog';
import { define } from '@kit/widgets/base/registry';

const INTERVAL_MS = 180_000;
/** How often the clock is looked at. After a much longer time, the machine has slept. */
const LOOK_MS = 5000;
const SLEEP_MS = 2 * LOOK_MS;

export class PlayTimeReport {
  /** When the current stretch of watching began. All of its reports carry this time. */
  private since = Date.now();
  private isOver = false;
  private timer?: number;
  /** When the clock was looked at last, and the end of the last report. */
  private looked = this.since;
  private reported = this.since;
  private readonly log = new LearningLog();

  constructor(private readonly lessonId: string | null) {}

  /** Begins a stretch. One that still runs ends first, or its time would be lost. */
  send(): void {
    if (this.timer) this.stop();
    this.isOver = false;
    this.begin();
    this.timer = window.setInterval(() => this.look(), LOOK_MS);
  }

  /** Ends the stretch. What follows until the next one is not reported. */
  stop(): void {
    if (this.isOver) return;
    this.isOver = true;
    this.report(this.timer && this.hasSlept() ? this.looked : Date.now());
    clearInterval(this.timer);
    this.timer = undefined;
  }

  private begin(): void {
    this.since = this.looked = this.reported = Date.now();
  }

  private hasSlept = (): boolean => Math.abs(Date.now() - this.looked) > SLEEP_MS;

  private look(): void {
    if (this.hasSlept()) {
      this.report(this.looked);
      return this.begin();
    }
    this.looked = Date.now();
    if (this.looked - this.reported >= INTERVAL_MS) this.report(this.looked);
  }

  private report(until: number): void {
    this.reported = until;
    const data = { lessonId: this.lessonId, bt: this.since, et: until };
    this.log.send({ pid: 'playback', event: 'inclass', data }, until);
  }
}

export const playTime = define(
  'win-client-player:widget/common/player/send-play-time',
  () => new PlayTimeReport(getUrlParam('lessonId')),
);
