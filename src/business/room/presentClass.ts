import globalEventHub, { IAppGlobalEventEnum } from '@/lifecycle/AppEvent';
import { getUrlparams } from '@/utils/url';

/** Identifies the lesson of a class. Its rooms have different addresses. */
export function lessonOf(address: string): string {
  const [lessonId, courseId] = ['lessonId', 'courseId'].map((name) => getUrlparams(address, name));
  return lessonId ? `lesson ${lessonId} of course ${courseId}` : address;
}

/**
 * The class that the pupil is in, whatever kind it is. It begins with its cloud rules or with its window, and is over
 * when its last window is gone. Nobody else emits `APP_CLASS_OVER`.
 */
export class PresentClass {
  private lesson: string | undefined;
  /** Also true while the window is about to open. */
  hasWindow = false;
  /** The class that waits until the present one is over. */
  private next: string | undefined;

  /** Also true for a class that waits for its window, at the beginning or after a crash. */
  get isOn(): boolean {
    return this.lesson !== undefined;
  }

  /** The cloud rules in force are already those of the next class. */
  get isNextReady(): boolean {
    return this.next !== undefined;
  }

  /** Returns whether a window for this lesson would show the present class. Without a lesson, any window would. */
  isOf = (lesson = this.lesson): boolean => lesson === this.lesson;

  /** The rules of a class are in force now, and its window is to follow. */
  prepare(lesson: string): void {
    this.next = lesson;
    if (!this.hasWindow && !this.isOf(lesson)) this.end();
  }

  /** The window of a class is about to open. Without a lesson, the present class goes on in this window. */
  open(lesson = this.lesson): void {
    this.next = undefined;
    // Something may be left of a class that has crashed, or has never had a window.
    if (!this.isOf(lesson)) this.end();
    this.lesson = lesson ?? '';
    this.hasWindow = true;
  }

  /** The window is gone, or has not opened. With `goesOn`, the class will open another one. */
  close(goesOn = false): void {
    this.hasWindow = false;
    if (!goesOn) this.end();
  }

  /** Nobody waits any longer for the window of a class that was prepared, or that was to open again. */
  giveUp(): void {
    this.next = undefined;
    if (!this.hasWindow) this.end();
  }

  private end(): void {
    try {
      if (this.lesson !== undefined) globalEventHub.emit(IAppGlobalEventEnum.APP_CLASS_OVER);
    } finally {
      this.lesson = this.next;
      this.next = undefined;
    }
  }
}

export const presentClass = new PresentClass();
