// The chat of the class as it was when the lesson was recorded. One request loads one minute of the video.
import { shallowReactive } from 'vue';
import { listOf } from '@/enum/answers';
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

/** How many messages stay when a new minute of the video begins. Otherwise a long lesson's list would never end. */
const KEPT = 10;

/** Positions come once a second and may skip a few seconds. A longer step means that the pupil has sought. */
const LONGEST_STEP = 5;

const minuteOf = (second: number): number => Math.floor(second / 60);

export class ChatReplay {
  readonly shown = shallowReactive<ChatMessage[]>([]);
  private readonly minutes = new Map<number, ChatMessage[]>();
  /** The last second that was played. */
  private played = -Infinity;
  /** The last second whose messages were shown. The next ones may still be on their way. */
  private last = -Infinity;

  constructor(
    private readonly lesson: { lessonId: string | null; courseId: string | null },
    private readonly ask = api,
  ) {}

  /** If the request fails, it is repeated at the next second of the same minute. */
  async load(playTime: number): Promise<void> {
    const answer = await this.ask<MinuteAnswer>({
      method: 'post',
      url: 'msgList',
      params: { ...this.lesson, playTime },
    }).catch(() => undefined);
    const minute = listOf(answer?.data.data?.dataList).at(0);
    if (minute) this.minutes.set(minuteOf(minute.time), listOf(minute.msgList));
  }

  clear(): void {
    this.shown.splice(0);
    this.played = this.last = -Infinity;
  }

  /** Shows what was said at this second of the video. Returns true if there are new messages to scroll to. */
  playAt(second: number): boolean {
    const excess = minuteOf(second) === minuteOf(this.last) ? 0 : this.shown.length - KEPT;
    if (excess > 0) this.shown.splice(0, excess);
    const step = second - this.played;
    this.played = second;
    // The pupil has sought. A video that is only loaded again begins with the second at which it had stopped, and the
    // messages of that second are there already.
    if (step < 0 || step > LONGEST_STEP) this.last = second - 1;
    const messages = this.minutes.get(minuteOf(second));
    if (!messages) {
      void this.load(second);
      return false;
    }
    const after = this.last;
    const before = minuteOf(after) === minuteOf(second) ? [] : (this.minutes.get(minuteOf(after)) ?? []);
    const isDue = ({ videoTime }: ChatMessage) =>
      typeof videoTime === 'number' && videoTime > after && videoTime <= second;
    const due = [...before, ...messages].filter(isDue);
    this.last = second;
    this.shown.push(...due);
    // A list that has just been cut would glide over an empty place.
    return due.length > 0 && excess <= 0;
  }
}
