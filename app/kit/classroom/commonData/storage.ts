import { redact } from '@/logger/redact';
import { write, writeError } from '../log';

/** Where the school's pages leave the ids of the lesson for pages that cannot ask the client. */
export const StorageKey = {
  uid: 'mixroomlive_global_user_uid',
  courseId: 'mixroomlive_current_course_id',
  lessonId: 'mixroomlive_current_lesson_id',
  liveRoomId: 'mixroomlive_current_live_room_id',
} as const;

function textOf(value: unknown): string {
  try {
    return typeof value === 'string' ? value : String(JSON.stringify(value));
  } catch (error) {
    writeError('[localStorage]写入 ', error);
    return 'undefined';
  }
}

/** The log lines below hold name and value in one text, where the masking would not find a secret by its name. */
const masked = (key: string, text: string | null): unknown => (redact({ [key]: text }) as Record<string, unknown>)[key];

export const CommonDataStorage = {
  setItem(key: string, value: unknown): void {
    const text = textOf(value);
    write(`[localStorage]写入{${key}}：${String(masked(key, text))}`);
    localStorage.setItem(key, text);
  },

  getItem(key: string): string | null {
    const text = localStorage.getItem(key);
    write(`[localStorage]获取{${key}}:${String(masked(key, text))}`);
    return text;
  },

  removeItem(key: string): void {
    write(`[localStorage]删除{${key}}`);
    localStorage.removeItem(key);
  },

  /** Removes the lesson's ids but keeps the pupil's. @offered */
  exitRoomClear(): void {
    try {
      for (const key of [StorageKey.lessonId, StorageKey.courseId, StorageKey.liveRoomId]) this.removeItem(key);
      write('[localStorage] 退出教室删除');
    } catch (error) {
      writeError('[localStorage] 退出教室删除', error);
    }
  },
};
