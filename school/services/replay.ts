// What a player shows beside the video of a lesson: the chat, minute by minute, and the questions.
import type { Answer, SchoolRequest } from '../answers';
import { replays, speakers } from '../replay';
import { type Lesson, lessonById } from '../world';
import { forPupil, given, refused } from './envelope';
import { picture } from './pictures';
import type { Route } from './route';

/** Returns the requested lesson if it belongs to the requested course. */
function askedLesson({ query }: SchoolRequest): Lesson | undefined {
  const lesson = lessonById(query.lessonId);
  return lesson && String(lesson.course.id) === query.courseId ? lesson : undefined;
}

const MINUTE = 60;

/** Answers with the messages of the minute that contains the requested second. */
function chat(request: SchoolRequest): Answer {
  const lesson = askedLesson(request);
  const second = Number(request.query.playTime);
  if (!lesson || !(second >= 0)) return refused('参数错误');
  const time = Math.floor(second / MINUTE) * MINUTE;
  const said = replays[lesson.id]?.chat ?? [];
  const msgList = said
    .filter((one) => one.second >= time && one.second < time + MINUTE)
    .map(({ second: videoTime, who, text }) => ({
      videoTime,
      avatar: picture('portraits', speakers[who].portrait),
      uname: speakers[who].name,
      content: text,
      createTime: lesson.start + videoTime,
    }));
  return given({ dataList: [{ time, msgList }] });
}

function questions(request: SchoolRequest): Answer {
  const lesson = askedLesson(request);
  if (!lesson) return refused('参数错误');
  const exerciseList = (replays[lesson.id]?.questions ?? []).map((question) => ({
    startTime: question.from,
    endTime: question.to,
    options: question.labels,
    answer: question.right,
    courseCredit: question.coins,
    errorRed: question.wasWrong === true,
    type: Number(question.isMultiple === true),
  }));
  return given({ exerciseList });
}

interface Submission {
  purpose?: number;
  exerciseList?: { exerciseId?: string; result?: string }[];
}

/** An answer that was given in class: labels, separated by commas. */
function submission({ body }: SchoolRequest): Answer {
  const { purpose, exerciseList = [] } = JSON.parse(String(body)) as Submission;
  const isWhole = purpose === 1 && exerciseList.length === 1 && /^\w+(,\w+)*$/.test(exerciseList[0].result ?? '');
  return isWhole ? given({}) : refused('参数错误');
}

export const replay: readonly Route[] = [
  { method: 'POST', path: '/chat/ajax/videomessage', answer: forPupil(chat) },
  { method: 'POST', path: '/course/lesson/videomap', answer: forPupil(questions) },
  { method: 'POST', path: '/course/lesson/submitexercise', answer: forPupil(submission) },
];
