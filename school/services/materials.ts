// The materials of a course: files before and after its lessons, and a folder for each lesson that has begun.
import { statSync } from 'node:fs';
import type { Answer, SchoolRequest } from '../answers';
import { courseById, lessonById, lessonsOf, type Material, materials, materialsOf, termOf } from '../world';
import { mediaAddress, mediaFiles } from './coursePages';
import { forPupil, given, refused } from './envelope';
import type { Route } from './route';

const fileTypes = { 'handout.pdf': 1, 'poster.png': 2, 'sound.mp3': 3, 'guide.mp4': 4 };
const FOLDER = { fileType: 0, folderType: 1 };

function itemOf({ id: pid, title, content }: Material): object {
  if (typeof content !== 'string') return { pid, title, ...FOLDER };
  const fileSize = `${Math.ceil(statSync(mediaFiles[content]).size / 1024)}KB`;
  return { pid, title, fileType: fileTypes[content], folderType: 0, fileSize, fileUrl: mediaAddress(content) };
}

const withAllInside = (list: Material[]): Material[] =>
  list.flatMap((one) => [one, ...(typeof one.content === 'string' ? [] : withAllInside(one.content))]);

function ofCourse({ query }: SchoolRequest): Answer {
  const course = courseById(query.courseId);
  if (!course) return refused('没有这门课');
  const { before, after, ofLesson } = materialsOf(course);
  return given({
    courseStatus: termOf(course).isOver ? 2 : 1,
    beforeLesson: before.map(itemOf),
    lesson: lessonsOf(course)
      .filter((lesson) => ofLesson(lesson).length > 0)
      .map(({ id, index, name }) => ({
        pid: id,
        lessonId: id,
        lessonIdx: index,
        lessonType: 1,
        title: name,
        ...FOLDER,
      })),
    afterLesson: after.map(itemOf),
  });
}

function ofLesson({ query }: SchoolRequest): Answer {
  const lesson = lessonById(query.lessonId);
  if (!lesson) return refused('没有这节课');
  return given({ materialList: materialsOf(lesson.course).ofLesson(lesson).map(itemOf) });
}

function ofFolder({ query }: SchoolRequest): Answer {
  const { content } =
    withAllInside([...materials.before, ...materials.after]).find(({ id }) => id === +query.pid) ?? {};
  return Array.isArray(content) ? given({ materialList: content.map(itemOf) }) : refused('没有这个文件夹');
}

export const courseMaterials: readonly Route[] = Object.entries({
  coursematerial: ofCourse,
  lessonmaterial: ofLesson,
  folderinfo: ofFolder,
}).map(([name, answer]) => ({ method: 'GET', path: `/frontcourse/public/material/${name}`, answer: forPupil(answer) }));
