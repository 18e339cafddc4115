import { commonData, type LocalCommonData } from '@/data/commonData';
import { COMMON_BIZ_KEY } from '@/enum/commonData';
import { SignalVersion } from '@/enum/signal';
import { SignalManagerLog as log } from '@/logger';
import { isObject } from '@/utils/kinds';
import type { BatchOptions, RouterConfig, SignalRecord } from '../types';
import { type IgnoreRule, ignoreRulesOf } from './ignoreRules';
import { dataOf } from './signalData';
import { SignalManager } from './SignalManager';

type Signals = readonly SignalRecord[];

export type LessonData = Pick<
  LocalCommonData,
  'getGeneralData' | 'getOperatedSignIds' | 'getCourseId' | 'getLessonId' | 'getInteractAnswerStatus'
>;

/** The lesson and the live room whose signals are wanted. */
export interface Addressee {
  configLessonId?: unknown;
  configLiveRoomId?: unknown;
}

/** Keys, numbers and log lines are made from these fields. A record or list in one could fail the whole batch. */
const PLAIN_FIELDS = 'sig_no msg_id sig_id sig_uid time_produce trace_id to_lessonid lessonId lesson_id'.split(' ');

const isSignal = (entry: unknown): entry is SignalRecord =>
  isObject(entry) && PLAIN_FIELDS.every((name) => typeof entry[name] !== 'object' || entry[name] === null);

/** Returns the signals of a batch, which may also be a single record. Leaves out everything that is not a signal. */
export function signalsOf(batch: unknown): SignalRecord[] {
  const all: unknown[] = Array.isArray(batch) ? batch : [batch];
  const signals = all.filter(isSignal);
  if (signals.length < all.length) log.warn('entries that are no signals:', all.length - signals.length);
  return signals;
}

/** Returns a key that is the same for all copies of a signal of channel 6. See `NOTESignalPlayer`. */
export const noteKeyOf = (signal: SignalRecord): string => `${signal.time_produce}_${signal.sig_uid}`;

/** Remembers the key and returns whether it was known before. */
const isRepeat = <Key>(seen: Set<Key>, key: Key): boolean => seen.size === seen.add(key).size;

/** The filters that decide which signals reach the pupil. Each one keeps the order of the signals. */
export class SignalFilter {
  private static instance: SignalFilter | undefined;

  private isAI = false;
  // These sets are emptied when the lecture ends. The school may start its ids again in the next class, and a pupil who
  // comes back needs all signals again.
  private readonly messageIds = new Set<unknown>();
  private readonly noteKeys = new Set<string>();
  private readonly connectionKeys = new Set<string>();

  constructor(private readonly lesson: LessonData = commonData) {}

  static getInstance(): SignalFilter {
    return (this.instance ??= new SignalFilter());
  }

  _bootstrap(config: RouterConfig): void {
    this.isAI = Boolean(config.isAI);
  }

  _stop(): void {
    this.isAI = false;
    for (const seen of [this.messageIds, this.noteKeys, this.connectionKeys]) seen.clear();
  }

  _getREPLAYRulesV2(blackList: unknown): IgnoreRule[] {
    return ignoreRulesOf(blackList);
  }

  /** Drops signals that the long connection has brought before. */
  _LCSDataFilter(batch: readonly unknown[], options: BatchOptions = {}): SignalRecord[] {
    const signals = signalsOf(batch);
    if (options.from === 'recovery') return signals;
    return signals.filter(({ sig_uid, time_produce, trace_id }) => {
      if (!sig_uid || !time_produce || !trace_id) return true;
      const key = `${sig_uid}${time_produce}${trace_id}`;
      return !isRepeat(this.connectionKeys, key) || drop('LCSDataFilter repeat : ', key);
    });
  }

  /** Drops signals for other lessons and live rooms. */
  _filterLessonId({ configLessonId, configLiveRoomId }: Addressee, signals: Signals): SignalRecord[] {
    return signals.filter((signal) => {
      const { isnm, to_roomids } = signal;
      if (isnm) return Array.isArray(to_roomids) && to_roomids.includes(Number(configLiveRoomId));
      const lessonId = signal.to_lessonid || signal.lessonId || signal.lesson_id;
      return lessonId ? Number(lessonId) === configLessonId : drop('filterLessonId false', signal);
    });
  }

  /** Drops signals that pages have reported as dealt with. */
  _filterOperatedSignal(signals: Signals = []): SignalRecord[] {
    if (this.isAI || !signals.some(({ sig_id }) => sig_id)) return [...signals];
    const text = this.operatedIds();
    const operated = new Set(text.split(','));
    return signals.filter((signal) => {
      if (!signal.sig_id) return true;
      if (operated.has(String(signal.sig_id))) return drop('filterOperatedSignal 前端已消费 ', signal.sig_id, text);
      signal.packId ??= signal.sig_id;
      return true;
    });
  }

  _filterMsgId(signals: Signals): SignalRecord[] {
    return signals.filter(
      (signal) => !signal.msg_id || !isRepeat(this.messageIds, signal.msg_id) || drop('filterMsgId msg 重复', signal),
    );
  }

  _filterMsgIdV2(signals: Signals): SignalRecord[] {
    return signals.filter((signal) => {
      if (signal.sig_v !== SignalVersion.new) return true;
      const key = noteKeyOf(signal);
      return !isRepeat(this.noteKeys, key) || drop('filterMsgIdV2 id 重复', key);
    });
  }

  /** Drops interactions that are not available in a playback, and tells the pupil. */
  _filterMsgIdByInteractId<Signal extends SignalRecord>(signals: readonly Signal[]): Signal[] {
    if (this.isAI || signals.length === 0) return [...signals];
    const statuses = this.lesson.getInteractAnswerStatus();
    const excluded = Array.isArray(statuses) ? statuses.filter((status) => status?.excludeInPlayback === 1) : [];
    if (excluded.length === 0) return [...signals];
    return signals.filter((signal) => {
      const id = dataOf(signal).interactId;
      const entry = id !== undefined && excluded.find(({ interactId }) => interactId === id);
      if (!entry) return true;
      const kind = (entry.interactType as string | undefined) || '当前互动';
      SignalManager.notify(`回放暂不支持${kind}哦\n请在直播中参与`);
      return false;
    });
  }

  private operatedIds(): string {
    const { lesson } = this;
    const key = lesson.getGeneralData(COMMON_BIZ_KEY.OPERATED_SIGNAL_CACHE_KEY) as string | undefined;
    return lesson.getOperatedSignIds(key || `${lesson.getCourseId()}_${lesson.getLessonId()}`);
  }
}

function drop(...why: unknown[]): false {
  log.info(...why);
  return false;
}

export const signalFilter = SignalFilter.getInstance();
