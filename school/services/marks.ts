// The places of a lesson that a pupil has marked. They last as long as the school runs.
import type { Answer, SchoolRequest } from '../answers';
import { lessonById } from '../world';
import { forPupil, given, refused } from './envelope';
import { pupilOf } from './passport';
import type { Route } from './route';
import { isUpload } from './uploads';

interface Mark {
  titletype: number;
  title: string;
  pictures: { url?: string };
  /** Seconds from the lesson's start. */
  signtime: number;
  signtype: number;
}

const MOST = 20;

const isSecond = (value: unknown): value is number => Number.isInteger(value) && (value as number) >= 0;

const isMark = (mark: Partial<Mark> | null): mark is Mark =>
  isSecond(mark?.signtime) &&
  [0, 1, 2].includes(mark.titletype ?? -1) &&
  mark.signtype === 0 &&
  isUpload(mark.pictures?.url);

/** Returns the list in a field of the request, or undefined if there is none. */
function listIn(text = ''): unknown[] | undefined {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) && list.length > 0 ? list : undefined;
  } catch {
    return undefined;
  }
}

export function marks(): readonly Route[] {
  /** By pupil and lesson. */
  const kept = new Map<string, Mark[]>();
  const keyOf = (request: SchoolRequest): string => `${pupilOf(request)} ${request.query.lessonId}`;
  const marksOf = (request: SchoolRequest): Mark[] => kept.get(keyOf(request)) ?? [];

  const status = (request: SchoolRequest): Answer => given({ isSignCountLimited: marksOf(request).length >= MOST });

  function add(request: SchoolRequest): Answer {
    const added = listIn(request.query.videoSign) as Mark[] | undefined;
    if (!added?.every(isMark)) return refused('标记格式错误');
    const others = marksOf(request).filter(({ signtime }) => !added.some((mark) => mark.signtime === signtime));
    if (others.length + added.length > MOST) return refused('标记已达上限');
    const isFirstAdd = ![...kept.keys()].some((key) => key.startsWith(`${pupilOf(request)} `));
    kept.set(
      keyOf(request),
      [...others, ...added].sort((a, b) => a.signtime - b.signtime),
    );
    return given({ isFirstAdd });
  }

  function remove(request: SchoolRequest): Answer {
    const times = listIn(request.query.deleteSign);
    if (!times?.every(isSecond)) return refused('标记格式错误');
    kept.set(
      keyOf(request),
      marksOf(request).filter(({ signtime }) => !times.includes(signtime)),
    );
    return given({});
  }

  const ofLesson = (answer: (request: SchoolRequest) => Answer) =>
    forPupil((request) => (lessonById(request.query.lessonId) ? answer(request) : refused('没有这节课')));

  return [
    { method: 'POST', path: '/elearning/lesson/videosignstatus', answer: ofLesson(status) },
    { method: 'POST', path: '/course/lesson/addvideosign', answer: ofLesson(add) },
    { method: 'POST', path: '/course/lesson/deletevideosign', answer: ofLesson(remove) },
    {
      method: 'POST',
      path: '/course/lesson/videosignlesson',
      answer: ofLesson((request) => given({ signlist: marksOf(request) })),
    },
  ];
}
