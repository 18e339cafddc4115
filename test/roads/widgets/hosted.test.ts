// The widgets that pages of the school show on their own screen, each on its page in a window of the client.
import { beforeAll, expect, test, vi } from 'vitest';
import { pupil } from '@school/world';
import { type Client, startClient } from '@test/support/client';
import { homeWindow, openWindow, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { signInAtStart } from '@test/support/signIn';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();

let client: Client;
let page: number;
let person: Person;

async function open(widget: string): Promise<void> {
  const address = school.url('www', `/widgets/?show=${widget}&lessonId=7001&courseId=710`);
  page = (await openWindow(client, address)).pageId;
  person = new Person(client, page);
}

const waitFor = (code: string): Promise<unknown> => client.waitFor(() => client.run(page, code));

beforeAll(async () => {
  signInAtStart(school, pupil.uid);
  client = await startClient({ school });
  await homeWindow(client);
});

test('the small ones: coins, a line that goes by itself, a hint, and a list that scrolls to its end', async () => {
  await open('small');
  await person.clicks('得学分');
  await waitFor(`document.querySelector('.credit-coin.high-light + .credit-count.shown')`);
  await person.clicks('提示');
  await person.clicks('表扬');
  await person.sees('回答得真好！ x3');
  await person.clicks('指一指');
  await waitFor(`getComputedStyle(document.querySelector('.win-bubble')).opacity > 0.9`);
  await person.clicks('滚动');
  await waitFor(`(({ scrollTop, scrollHeight, clientHeight }) =>
    scrollTop > 0 && scrollTop === scrollHeight - clientHeight)(document.querySelector('ol'))`);
});

test('the carousel leads through the courses of others, and puts one on the list', async () => {
  await open('carousel');
  await person.sees('你班里的其他同学，还学了下面的课程：');
  for (const at of [2, 3]) {
    await person.clicks({ role: 'button', name: '下一页' });
    await waitFor(`document.querySelector('[aria-label="第 ${at} 页"]').ariaCurrent === 'true'`);
    await waitFor('document.getAnimations().length === 0');
  }
  await person.clicks('加入选课单');
  const asked = await school.waitFor('/elearning/student/addcollect');
  expect(Object.fromEntries(new URLSearchParams(String(asked.body)))).toEqual({
    ...{ curCourseId: '750', courseId: '0', isBound: '0', jumpFrom: '/elearning/inclass/content' },
  });
  const { query } = await school.waitFor(/addnoticev1/);
  expect(query).toMatchObject({ name: 'TOVREL_ZHIBO_COURSELIST_BUTTON_CLICKED', type: 'click', lessonId: '7001' });
  await client.waitFor(async () => (await person.reads()).match(/已经加入选课单/g)?.length === 2);
  await person.clicks({ role: 'button', name: '关闭' });
  await waitFor(`!document.querySelector('[role=dialog]')`);
});

test('branches grow around a question that is read aloud', async () => {
  await open('readAlong');
  await person.sees('跟读题');
  await waitFor(`[...document.querySelectorAll('.branch')].every((one) => one.getBoundingClientRect().width > 60)`);
  await person.clicks({ role: 'button', name: '关闭' });
  await waitFor(`!document.querySelector('[role=dialog]')`);
});
