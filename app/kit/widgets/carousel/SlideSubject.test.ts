// @vitest-environment jsdom
import { expect, onTestFinished, test } from 'vitest';
import { createApp } from 'vue';
import type { CallbackRequest } from '../base/hostApi';
import SlideSubject from './SlideSubject.vue';

// The flag `isCollect` comes as a boolean or as '1' and '0', and both must give the same labels.
// The null entry in the record must not become a third button.
test.each([
  ['a list', (courses: object[]) => courses, [true, false]],
  ['a record, with numbers as text', (courses: object[]) => ({ 1: courses[0], 2: null, 4: courses[1] }), ['1', '0']],
])('the courses can be added if they come as %s', async (_name, written, marks) => {
  const courses = marks.map((isCollect, n) => ({ courseId: n, courseName: `课程 ${n}`, isCollect }));
  const api = ({ success }: CallbackRequest) => success({ errNo: 0 });
  const app = createApp(SlideSubject, { data: written(courses), api });
  // A warning from Vue, for example about a prop of the wrong type, fails the test.
  app.config.warnHandler = (message) => expect.fail(message);
  app.mount(document.body.appendChild(document.createElement('div')));
  onTestFinished(() => app.unmount());
  const buttons = () => [...document.querySelectorAll<HTMLElement>('li .button')];
  const labels = () => buttons().map(({ textContent }) => textContent.trim());
  expect(labels()).toEqual(['已经加入选课单', '加入选课单']);
  buttons()[1].click();
  // Vue changes the page only after the click handler has returned, so the new label is polled
  // for.
  await expect.poll(labels).toEqual(['已经加入选课单', '已经加入选课单']);
});
