// What a page that shows tests has in its window, besides its request function.
import type { HostPage } from '../base/hostPage';

interface ExamPage extends HostPage {
  /** Shared with the page. In class only. */
  LESSON_STATUS_DATA: {
    examInfo: {
      status?: number;
      userStatus?: number;
      /** Seconds of the server's time. */
      startTime?: number;
      /** Whether the page shows the test at the moment. */
      isShow?: boolean;
    };
  };
  examId?: number | string;
  /** After class: calls back when the pupil is still signed in, here alone. */
  checkSingleLogin: (whenValid: () => void) => void;
}

export const examPage = window as unknown as ExamPage;

/** The page's button that opens the test again. */
export const testButton = (): HTMLElement | null => document.getElementById('examBtn');

export function showTestButton(): void {
  const button = testButton();
  if (button) button.hidden = false;
}

/** For the school's statistics: this lesson's test. */
export const ofTest = () => ({ lessonId: examPage.lessonId, testtype: 1 });
