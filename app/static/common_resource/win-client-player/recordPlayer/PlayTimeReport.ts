// Tells the school how long the pupil has been watching: every three minutes, and when the pupil stops.
import { getUrlParam } from '@kit/query';
import { LearningLog } from '@kit/widgets/base/globalLog';
import { define } from '@kit/widgets/base/registry';

const INTERVAL_MS = 180_000;

export class PlayTimeReport {
  /** When the current stretch of watching began. All of its reports carry this time. */
  private since = Date.now();
  private timer?: number;
  private readonly log = new LearningLog();

  constructor(private readonly lessonId: string | null) {}

  send(): void {
    this.since = Date.now();
    this.reportLater();
  }

  stop(): void {
    this.report();
    clearTimeout(this.timer);
  }

  private report(): void {
    const now = Date.now();
    const data = { lessonId: this.lessonId, bt: this.since, et: now };
    this.log.send({ pid: 'playback', event: 'inclass', data }, now);
  }

  private reportLater(): void {
    clearTimeout(this.timer);
    this.timer = window.setTimeout(() => {
      this.report();
      this.reportLater();
    }, INTERVAL_MS);
  }
}

export const playTime = define(
  'win-client-player:widget/common/player/send-play-time',
  () => new PlayTimeReport(getUrlParam('lessonId')),
);
