import { doubleCloud } from '@/common/network/cloudRules/store';
import { EV2AppInitLog as log } from '@/logger';
import { errorJson } from '@/utils/errors';
import { sleep } from '@/utils/timer';

/** The rules are not fetched twice within this time. */
const INTERVAL_MS = 200;

/** If the service has not answered for this time, the pupil does not wait for a second answer. */
const PATIENCE_MS = 1000;

type Source = Pick<typeof doubleCloud, 'getCourseRules' | 'getAllRules'>;

/** Gets the cloud rules of the class that is being entered. */
export class CourseRules {
  /** The fetches run one after the other, so that the rules asked for last stay in force. */
  private work: Promise<unknown> = Promise.resolve();
  /** The last fetch in the queue, until it begins. */
  private waiting: { address: string; answer: Promise<boolean> } | undefined;
  private latest = { address: '', at: -INTERVAL_MS };

  constructor(private readonly source: Source = doubleCloud) {}

  /**
   * Returns false if the service refuses the class. A service that is down or broken keeps nobody out. With `again`, it
   * is asked even if its last answer has only just come.
   */
  fetch(address: string, again = false): Promise<boolean> {
    // If the service hangs, the pupil may ask again and again. Repeated requests share one fetch and its waiting time.
    if (this.waiting?.address === address) return this.waiting.answer;
    const answer: Promise<boolean> = this.work
      .then(() => {
        if (this.waiting?.answer === answer) this.waiting = undefined;
        return this.ask(address, again);
      })
      .catch((error: unknown) => {
        log.error('the class goes on without rules of its own', errorJson(error));
        return true;
      });
    this.work = answer;
    this.waiting = { address, answer };
    return answer;
  }

  private async ask(address: string, again: boolean): Promise<boolean> {
    const { latest } = this;
    if (!again && performance.now() - latest.at < INTERVAL_MS && this.areOf(address)) return true;
    const begun = performance.now();
    let hasFailed = false;
    for (;;) {
      const answer = await this.source.getCourseRules(['', address]).catch((error: unknown) => {
        // Without its rules, a class may look for services that have moved, until the pupil enters it again.
        if (hasFailed || performance.now() - begun > PATIENCE_MS) throw error;
        hasFailed = true;
      });
      if (answer) this.latest = { address, at: performance.now() };
      if (answer !== undefined) return answer;
      // The answer was lost, or there is none because somebody has just asked, perhaps for another class.
      await sleep(INTERVAL_MS);
    }
  }

  /** Returns whether the rules in force are those of this class. The end of a class removes its rules. */
  areOf = (address: string): boolean => this.latest.address === address && (this.source.getAllRules()?.length ?? 0) > 2;
}

export const courseRules = new CourseRules();
