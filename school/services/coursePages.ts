// What the actions of a course open: its outline, a lesson's report, the guide video, codes to scan and materials.
import { readFile } from 'node:fs/promises';
import { extname } from 'node:path';
import { contentType } from 'mime-types';
import type { Answer, SchoolRequest } from '../answers';
import { hosts } from '../names';
import { type Course, courseById, type Lesson, lessonById, lessonsOf, pupilWith } from '../world';
import { articlePage } from './articles';
import { pupilOf } from './passport';
import { picture } from './pictures';
import type { Route } from './route';

export const mediaFiles = {
  'guide.mp4': 'school/media/guide.mp4',
  'tutorCode.svg': 'school/media/tutorCode.svg',
  'accountCode.svg': 'school/media/accountCode.svg',
  'handout.pdf': 'school/media/handout.pdf',
  'poster.png': 'school/media/poster.png',
  'sound.mp3': 'app/static/assets/test.mp3',
};

export const mediaAddress = (name: keyof typeof mediaFiles): string => `https://${hosts.static}/media/${name}`;

export const outlineAddress = ({ id }: Course): string => `https://${hosts.www}/course/outline?courseId=${id}`;

/** The report opens at half the window's width. */
export const reportAddress = ({ id }: Lesson): string =>
  `https://${hosts.www}/course/report?lessonId=${id}&screenType=1`;

const missing: Answer = { status: 404 };

function outline({ query }: SchoolRequest): Answer {
  const course = courseById(query.courseId);
  const lines = lessonsOf(course).map(({ index, name }) => `第 ${index} 讲：${name}`);
  return course ? articlePage(course.name, lines) : missing;
}

function report(request: SchoolRequest): Answer {
  const lesson = lessonById(request.query.lessonId);
  if (lesson?.state !== 'over') return missing;
  return articlePage(
    `${pupilWith(pupilOf(request))?.nickname ?? '同学'}的课堂报告`,
    [
      `《${lesson.name}》这节课，你听得很认真，每道题都动脑筋想过了。`,
      `${lesson.course.teacher.name}的建议：把今天学到的讲给家里人听，讲得清楚，就是真的会了。`,
    ],
    picture('covers', 'rainbow'),
  );
}

/** Sends the requested part of a file. Without parts, players could not seek in a video. */
async function media(file: string, range = ''): Promise<Answer> {
  const whole = await readFile(file);
  const headers = { 'content-type': contentType(extname(file)) || '', 'accept-ranges': 'bytes' };
  const [, from, to] = /^bytes=(\d+)-(\d*)$/.exec(range) ?? [];
  if (!from) return { headers, body: whole };
  const body = whole.subarray(Number(from), to ? Number(to) + 1 : undefined);
  if (body.length === 0) return { status: 416 };
  const part = `bytes ${from}-${Number(from) + body.length - 1}/${whole.length}`;
  return { status: 206, headers: { ...headers, 'content-range': part }, body };
}

export const coursePages: readonly Route[] = [
  { host: hosts.www, method: 'GET', path: '/course/outline', answer: outline },
  { host: hosts.www, method: 'GET', path: '/course/report', answer: report },
  ...Object.entries(mediaFiles).map(([name, file]): Route => ({
    host: hosts.static,
    method: 'GET',
    path: `/media/${name}`,
    answer: ({ headers }) => media(file, headers.range),
  })),
];
