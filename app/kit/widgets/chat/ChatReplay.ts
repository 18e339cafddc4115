// The chat of the class as it went on while the lesson was recorded. It is asked for by the minute of the video.
import { shallowReactive } from 'vue';
import { api } from '../base/api';

export interface ChatMessage {
  /** The second of the video at which it was sent. */
  videoTime: number;
  /** An address or a picture's id. */
  avatar?: string;
  uname: string;
  content: string;
  /** Seconds since 1970. */
  createTime: number;
}

interface MinuteAnswer {
  /** Any second of the minute that these messages belong to. */
  dataList?: { time: number; msgList?: ChatMessage[] }[];
}

/** What stays in sight while the next minute is on its way. */
const KEPT = 10;

/** Positions come once a second. At double speed, or on a busy machine, they skip some; whoever seeks goes further. */
const LONGEST_STEP = 5;

const minuteOf = (second: number): number => Math.floor(second / 60);

export class ChatReplay {
  readonly shown = shallowReactive<ChatMessage[]>([]);
  private readonly minutes = new Map<number, ChatMessage[]>();
  /** The last second whose messages were shown. */
  private last = -Infinity;

  constructor(
    private readonly lesson: { lessonId: string | null; courseId: string | null },
    private readonly ask = api,
  ) {}

  /** Without an answer the minute is asked for again at its next second. */
  async load(playTime: number): Promise<void> {
    const answer = await this.ask<MinuteAnswer>({
      method: 'post',
      url: 'msgList',
      params: { ...this.lesson, playTime },
    }).catch(() => undefined);
    const minute = answer?.data.data?.dataList?.[0];
    if (minute) this.minutes.set(minuteOf(minute.time), minute.msgList ?? []);
  }

  clear(): void {
    this.shown.splice(0);
    this.last = -Infinity;
  }

  /** Shows what was said at this second of the video; true when something was, and the list is to glide up. */
  playAt(second: number): boolean {
    const messages = this.minutes.get(minuteOf(second));
    if (!messages) {
      void this.load(second);
      this.shown.splice(0, this.shown.length - KEPT);
      return false;
    }
    const step = second - this.last;
    const after = step > 0 && step <= LONGEST_STEP ? this.last : second - 1;
    const before = minuteOf(after) === minuteOf(second) ? [] : (this.minutes.get(minuteOf(after)) ?? []);
    const isDue = ({ videoTime }: ChatMessage) =>
      typeof videoTime === 'number' && videoTime > after && videoTime <= second;
    const due = [...before, ...messages].filter(isDue);
    this.last = second;
    this.shown.push(...due);
    return due.length > 0;
  }
}
