import { setTimeout as pause } from 'node:timers/promises';
import type { LiveRoom } from '../live';
import { ANSWER_WITHIN_MS, type Signal, Signals } from '../pages/class/wire';
import { liveOnly, script } from './lesson';

/** The container under which a pupil who comes late asks for each of these signals. */
const containers: Record<number, string> = {
  [Signals.slide]: 'slides',
  [Signals.speech]: 'speech',
  [Signals.question]: 'question',
};

/** Gives the lesson once. It begins when the first pupil comes in, and goes on even if nobody listens. */
export class Teacher {
  isDone = false;
  private onAnswer = (): void => {};

  constructor(
    readonly room: LiveRoom,
    private readonly pace: number,
  ) {}

  async teach(): Promise<void> {
    await this.room.whenJoined();
    let at = 0;
    for (const signal of script) {
      await pause((signal.data.at - at) / this.pace, undefined, { ref: false });
      at = signal.data.at;
      this.say(signal);
      if (signal.sig_no === Signals.question || signal.sig_no === Signals.photo) await this.answer();
    }
    this.isDone = true;
  }

  hearAnswer(): void {
    this.onAnswer();
  }

  private say({ sig_no, data }: Signal): void {
    if (sig_no === Signals.chat || liveOnly.includes(sig_no)) return void this.room.push({ sig_no, data });
    if (sig_no === Signals.slide || sig_no === Signals.questionClosed) this.room.restored = ['slides', 'speech'];
    if (sig_no === Signals.question) this.room.restored.push('question');
    this.room.note({ sig_no, data }, containers[sig_no]);
  }

  private answer(): Promise<unknown> {
    const given = new Promise<void>((done) => (this.onAnswer = done));
    return Promise.race([given, pause(ANSWER_WITHIN_MS, undefined, { ref: false })]);
  }
}
