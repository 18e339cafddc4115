// What a page that shows tests has in its window, besides its request function.
import type { HostPage } from '../base/hostPage';

interface ExamPage extends HostPage {
  /** The page reads and changes it too. Set only in class. */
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
  /** Set after class. Calls back if the pupil is still signed in, and only on this machine. */
  checkSingleLogin: (whenValid: () => void) => void;
}

export const examPage = window as unknown as ExamPage;

/** The page's button that opens the test again. */
export const testButton = (): HTMLElement | null => document.getElementById('examBtn');

export function showTestButton(): void {
  const button = testButton();
  if (button) button.hidden = false;
}

/** Identifies this lesson's test in the school's statistics. */
export const ofTest = () => ({ lessonId: examPage.lessonId, testtype: 1 });
