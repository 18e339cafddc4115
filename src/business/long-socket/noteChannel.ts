import { SOCKET_CHANNEL } from '@/config/businessConfig';
import { listOf } from '@/enum/answers';
import { COMPENSTATEPULLMESSAGE, type Fields, type SignalListener } from './declare';
import { type Note, parseNoteDeepData } from './lcs-util';
import { log } from './log';
import { NoteOrder } from './noteOrder';
import { getLastSignalData, type RoomState } from './recovery';
import type { Service } from './service';
import { type Clock, reaches, Timer } from './timers';

/** How long live signals wait for the state of the room, which must come first. The service may hang. */
const RECOVERY_PATIENCE = 5000;

const channel = SOCKET_CHANNEL.NOTE;

export interface NoteLink {
  service(): Service;
  isHttpMode(): boolean;
  send(frame: object): void;
  onMsg: SignalListener;
  onSignalReceived: SignalListener;
}

const recordsOf = (notes: Note[]): Fields[] => notes.flatMap(({ record }) => (record ? [record] : []));
const largestId = (notes: Note[]): number => notes.reduce((largest, { id }) => Math.max(largest, id), 0);

/** Channel 6. Notices missing signals and asks for them. One object serves all sockets of the client, one by one. */
export class NoteChannel {
  private readonly order = new NoteOrder();
  private pullNoteTime = -Infinity;
  private recovery: 'none' | 'asked' | 'done' = 'none';
  private readonly waitForRecovery: Timer;
  private wasInterrupted = false;

  constructor(
    private readonly streamid: unknown,
    private readonly link: NoteLink,
    private readonly clock: Clock,
  ) {
    this.waitForRecovery = new Timer(clock);
  }

  onRemedy60005Message(frame: Fields): void {
    if (frame.streamid !== this.streamid) return log.info('60005 of another stream');
    const [note] = parseNoteDeepData([frame]);
    if (!note) return;
    this.order.hold(note);
    this.link.onSignalReceived(recordsOf([note]), { channel });
    if (note.id <= this.order.lastId) return this.release();
    log.info('id连续性检测false', note.id, this.order.lastId);
    this.noteSocketPull();
  }

  /** A batch is the reply to a pull, so ids that are missing in it do not exist. Returns whether to pull again. */
  onRemedy60004Message(batch: Fields): boolean {
    const notes = parseNoteDeepData(batch.msg_list);
    const before = this.order.lastId;
    if (notes.length > 0) {
      log.info('on60004 count=', notes.length, notes[0].id);
      for (const note of notes) this.order.hold(note);
      this.order.raise(largestId(notes));
      this.link.onSignalReceived(recordsOf(notes), { channel });
    }
    if (!batch.has_more || notes.length === 0) {
      this.release();
      return false;
    }
    // This batch has come before, and the next pull was sent then.
    if (this.order.lastId === before) return false;
    log.info('60004 get more :', this.order.lastId);
    return true;
  }

  noteSocketPull(immediate = false): void {
    const now = this.clock.uptime();
    const { waitNotetime } = this.link.service().sign;
    const mayPull = waitNotetime !== undefined && reaches(now - this.pullNoteTime, waitNotetime);
    if (this.waitForRecovery.isArmed || !(immediate || mayPull)) return;
    this.pullNoteTime = now;
    this.link.send({ sig_no: COMPENSTATEPULLMESSAGE, pull_id: this.order.lastId, streamid: this.streamid });
  }

  /**
   * Runs once a second while the socket is open. It is needed because no gap shows that the very last signal is lost,
   * and because a pull can be lost too.
   */
  compensate(): void {
    const { ackNoteSyncInterval } = this.link.service().sign;
    const isDue = this.clock.uptime() - this.pullNoteTime > (ackNoteSyncInterval ?? Infinity);
    // A room without its state pulls only if signals may be missing, because its first pull brings the whole lesson.
    const hasReason = this.recovery === 'asked' && (this.wasInterrupted || this.order.lastId > 0);
    if (this.order.isHolding || (isDue && (this.recovery === 'done' || hasReason))) this.noteSocketPull();
  }

  /** The socket has closed. The next socket pulls at its first check. */
  interrupted(): void {
    this.wasInterrupted = true;
    this.pullNoteTime = -Infinity;
  }

  async noteAjaxPull(signal: AbortSignal): Promise<void> {
    if (this.waitForRecovery.isArmed) return;
    const batch = await this.link.service().pollNotes(this.order.lastId, signal);
    if (!batch || signal.aborted) return;
    log.info('noteAjaxPull msg_list length =', listOf(batch.msg_list).length);
    if (!this.onRemedy60004Message(batch) || signal.aborted) return;
    log.info('noteAjaxPull has more');
    await this.noteAjaxPull(signal);
  }

  async recover(signal: AbortSignal): Promise<void> {
    if (this.recovery === 'done' || this.waitForRecovery.isArmed) return;
    this.recovery = 'asked';
    this.waitForRecovery.once(RECOVERY_PATIENCE, () => this.release());
    const state = await getLastSignalData(this.link.service(), signal);
    if (signal.aborted) return;
    this.waitForRecovery.cancel();
    if (state) this.takeState(state);
    this.release();
  }

  stop(): void {
    this.waitForRecovery.cancel();
    this.recovery = 'none';
  }

  private takeState({ lastId, notes }: RoomState): void {
    this.recovery = 'done';
    this.order.startAt(lastId);
    if (notes) {
      for (const note of notes) this.order.hold(note);
      const records = this.order.release(largestId(notes));
      this.link.onMsg(records, { channel, from: 'recovery', fromAjax: this.link.isHttpMode() });
      this.link.onSignalReceived(recordsOf(notes), { channel, fromAjax: true });
    }
    log.info('#6信道_首次恢复数据完成，开始循环请求#6信道数据');
  }

  private release(): void {
    if (this.waitForRecovery.isArmed) return;
    const records = this.order.release();
    if (records.length > 0) this.link.onMsg(records, { channel, fromAjax: this.link.isHttpMode() });
  }
}
