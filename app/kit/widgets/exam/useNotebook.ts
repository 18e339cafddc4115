import { byPromise, type HostApi } from '../base/hostApi';
import { send } from '../base/log';
import { show } from '../toast/toast';
import type { Entry } from './entries';
import { examPage } from './host';
import type { Paper } from './records';

interface Parts {
  api: HostApi;
  paper: Paper;
  lesson: { lessonId: number; courseId: number };
  /** The element that shows whether it worked. */
  place: () => Element | null;
}

/** The pupil's book of wrong answers. Adds or removes a question after the page has checked the pupil's login. */
export function useNotebook({ api, paper, lesson, place }: Parts) {
  const say = (content: string): void => show({ content, container: place(), duration: 3000 });

  async function change(entry: Entry): Promise<void> {
    const isIn = entry.isCollect;
    const id = entry.littleTid || entry.tid;
    const asked = isIn
      ? byPromise(api, 'exerciseNoteDelete', { ...lesson, tIds: JSON.stringify([id]) })
      : byPromise(api, 'exerciseNoteAdd', {
          ...lesson,
          tId: id,
          type: 0,
          examId: paper.subjectInfomation?.examid,
          exerciseType: entry.topicType,
        });
    send({ name: `CLASSROOM_TEST_${isIn ? 'CANCEL_' : ''}COLLECTION_BUTTON_UV` });
    try {
      await asked;
      entry.isCollect = !isIn;
      // Remembered in the paper, since the pupil may go back to the result and return.
      const kept = paper.testResult?.collectionList?.[entry.number - 1];
      if (kept) kept.isCollection = !isIn;
      say(isIn ? '已移出错题本' : '已添加错题本');
    } catch {
      say(isIn ? '移出失败' : '添加失败');
    }
  }

  return (entry: Entry): void => examPage.checkSingleLogin(() => void change(entry));
}
