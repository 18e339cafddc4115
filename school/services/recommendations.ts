// Courses that other pupils of the class take.
import type { SchoolRequest } from '../answers';
import { type Course, courseById, courses, termOf } from '../world';
import { forPupil, given, refused } from './envelope';
import { formFields } from './form';
import { portraitOf } from './pictures';
import type { Route } from './route';
import { written } from './study';

/**
 * `place` counts from 0 and sets the price: the first course costs 9, the third 27.
 */
function recommended(course: Course, place: number): object {
  const { start, stop } = termOf(course);
  return {
    courseId: course.id,
    courseName: course.name,
    subject: course.subject,
    onlineTime: `${written(start, 'M月D日')}-${written(stop, 'M月D日')}`,
    teacherName: course.teacher.name,
    // The last teacher has no picture yet.
    teacherAvatar: place === 4 ? '' : portraitOf(course.teacher),
    price: 9 * (place + 1),
    isCollect: course === courses.fractions,
  };
}

/**
 * Checks only that the course exists and stores nothing, so `isCollect` in the recommendations
 * does not depend on these requests.
 */
function addToList(request: SchoolRequest) {
  const { curCourseId } = formFields(request);
  return courseById(curCourseId) ? given({}) : refused('没有这门课');
}

/**
 * `map` passes the index as `place`, so the order of `courses` decides prices and which entry goes
 * without a picture. Adding a course in the middle shifts both.
 */
export const recommendations: readonly Route[] = [
  {
    method: 'GET',
    path: '/elearning/inclass/recommend',
    answer: forPupil(() => given(Object.values(courses).map(recommended))),
  },
  { method: 'POST', path: '/elearning/student/addcollect', answer: forPupil(addToList) },
];
