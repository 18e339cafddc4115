// The widgets that pages of the school can show. Each is tested on a page of its own, in a window of the client.
import { beforeAll, expect, test, vi } from 'vitest';
import { paper } from '@school/classTest/paper';
import { segmentsOf } from '@school/media/videos';
import { pupil } from '@school/world';
import { type Client, startClient } from '@test/support/client';
import { homeWindow, openWindow, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { signInAtStart } from '@test/support/signIn';
import { keptLessons, wholeSegments } from '../lessons/downloads';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile();

let client: Client;
let page: number;
let person: Person;

const addressOf = (widget: string): string => school.url('www', `/widgets/?show=${widget}&lessonId=7001&courseId=710`);

async function open(widget: string): Promise<void> {
  page = (await openWindow(client, addressOf(widget))).pageId;
  person = new Person(client, page);
}

const waitFor = (code: string): Promise<unknown> => client.waitFor(() => client.run(page, code));

beforeAll(async () => {
  signInAtStart(school, pupil.uid);
  client = await startClient({ school });
  await homeWindow(client);
});

test('small widgets: coins, toasts, a hint, a dialog, and a list that scrolls to its end', async () => {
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
  await person.clicks('问一问');
  await person.clicks('休息');
  await waitFor(`!document.querySelector('[role=alertdialog]')`);
  // A plain script in the page loads a module by its name.
  await client.run(page, `request('win-common:widget/components/toast/toast').show({ content: '下课啦' })`);
  await person.sees('下课啦');
});

test('the carousel shows recommended courses, and can add one to the pupil’s list', async () => {
  await open('carousel');
  await person.sees('你班里的其他同学，还学了下面的课程：');
  for (const at of [2, 3]) {
    await person.clicks({ role: 'button', name: '下一页' });
    await waitFor(`document.querySelector('[aria-label="第 ${at} 页"]').ariaCurrent === 'true'`);
    await waitFor('document.getAnimations().length === 0');
  }
  await person.clicks('加入选课单');
  const asked = await school.waitFor('/elearning/student/addcollect');
  const fields = { curCourseId: '750', courseId: '0', isBound: '0', jumpFrom: '/elearning/inclass/content' };
  expect(Object.fromEntries(new URLSearchParams(String(asked.body)))).toMatchObject(fields);
  const { query } = await school.waitFor(/addnoticev1/);
  expect(query).toMatchObject({ name: 'TOVREL_ZHIBO_COURSELIST_BUTTON_CLICKED', type: 'click', lessonId: '7001' });
  const areAdded = async () => (await person.reads()).match(/已经加入选课单/g)?.length === 2;
  await client.waitFor(areAdded);
  await person.clicks({ role: 'button', name: '关闭' });
  await waitFor(`!document.querySelector('[role=dialog]')`);
  await person.clicks('同学还在学');
  await client.waitFor(areAdded);
});

test('the reading widget draws branches around a question while it is read aloud', async () => {
  await open('readAlong');
  await person.sees('跟读题');
  await waitFor(`[...document.querySelectorAll('.branch')].every((one) => one.getBoundingClientRect().width > 60)`);
  await person.clicks({ role: 'button', name: '关闭' });
  await waitFor(`!document.querySelector('[role=dialog]')`);
});

test('a class test can be left and continued, submitted again after a failure, and reviewed after class', async () => {
  paper[1].title += '<img src="x:" onerror="window.ran = true"><script>window.ran = true</script>';
  await open('exam');
  await person.sees('本次测试共计11题');
  await person.clicks('立即答题');
  await person.sees('答题用时');
  await person.clicks('5/8');
  await person.clicks('标记');
  await person.clicks({ role: 'button', name: '关闭' });
  await person.sees('确定要直接退出吗？');
  await person.clicks('确认');
  await school.waitFor('/course/exam/keep');
  await waitFor(`document.querySelector('#examBtn.shake-horizontal')?.textContent.startsWith('测试已进行')`);

  await open('exam');
  await person.sees('答题用时');
  expect(await client.run(page, `[...document.querySelectorAll('[aria-checked=true]')].length`)).toBe(1);
  expect(await client.run(page, 'Boolean(window.ran)')).toBe(false);
  await person.clicks({ role: 'button', name: '第 7 题' });
  // When the list has stopped scrolling, the text for the question's group is still visible above it.
  await waitFor(`document.querySelector('.copy').getBoundingClientRect().bottom >
    document.querySelector('.box').getBoundingClientRect().top`);
  await waitFor(`((before) => before === (window.place = document.querySelector('.box').scrollTop))(window.place)`);
  await person.clicks('2 块');
  const worksAgain = school.answer('/course/exam/submit', { status: 500 });
  await person.clicks({ role: 'button', name: '提交' });
  await person.sees('还有9道题未作答');
  await person.clicks('确定');
  await person.sees('提交失败，请重试');
  worksAgain();
  await person.clicks({ role: 'button', name: '提交' });
  await person.clicks('确定');
  await person.sees('课后可以查看随堂测结果');
  await waitFor(`document.querySelector('.credit-count.shown')?.textContent === 'x2'`);

  await open('examResult');
  const refusal = vi.fn(() => ({ status: 500 }));
  const comesAgain = school.answer('/course/exam/paper', refusal);
  await person.clicks('随堂测结果');
  await expect.poll(() => refusal).toHaveBeenCalled();
  comesAgain();
  await person.clicks('随堂测结果');
  await person.clicks('7、B');
  await person.sees('还剩 4 块，一半是 2 块。');
  await waitFor(`((title, box) => title.top >= box.top && title.bottom <= box.bottom)(
    ...['article:nth-of-type(7) .title', '.box'].map((one) => document.querySelector(one).getBoundingClientRect()))`);
  await person.clicks('收藏');
  await person.sees('已添加错题本');
  await person.clicks({ role: 'button', name: '返回' });
  await person.sees('很遗憾，要加油哦');
  await person.clicks('7、B');
  await person.sees('正确答案');
  expect(await client.run(page, `document.querySelectorAll('article [aria-pressed=true]').length`)).toBe(1);
});

const cardPlace = async (): Promise<[x: number, y: number]> => {
  const corner = `(({ x, y }) => [x, y])(document.querySelector('.answer-card').getBoundingClientRect())`;
  return (await client.run(page, corner)) as [number, number];
};

/** Drags the answer card by its upper edge. */
async function moveCard(right: number, down: number, by: 'mouse' | 'finger' = 'mouse'): Promise<void> {
  const [left, top] = await cardPlace();
  const window = (await client.windows()).find(({ pageId }) => pageId === page)!.id;
  if (by === 'finger') return void (await client.do('swipe', { window, x: left + 40, y: top + 8, right, down }));
  await client.do('mouse', { window, x: left + 40, y: top + 8, type: 'down' });
  await client.do('mouse', { window, x: left + 40 + right, y: top + 8 + down, type: 'drop' });
}

test('the answer card sends an answer to the school, shows the coins for it, and can be moved', async () => {
  await open('card');
  await person.clicks('提交');
  await person.sees('不能提交，请完成作答！');
  const [x, y] = await cardPlace();
  await moveCard(-100, -80);
  await expect.poll(cardPlace).toEqual([x - 100, y - 80]);
  await moveCard(60, 50, 'finger');
  await expect.poll(cardPlace).toEqual([x - 40, y - 30]);
  await moveCard(-60, -50, 'finger');
  // A card that is dragged beyond an edge comes back, and keeps its size.
  await moveCard(600, 0);
  await expect.poll(cardPlace).toEqual([expect.closeTo(2 * x - 6, -1), y - 80]);
  await moveCard(-2 * x - 10, 0);
  await expect.poll(cardPlace).toEqual([0, y - 80]);
  await person.clicks('A');
  await person.clicks({ role: 'button', name: '收起答题卡' });
  await person.clicks({ role: 'button', name: '打开答题卡' });
  await person.clicks('提交');
  await waitFor(`document.querySelector('[aria-label=回答正确] .credit-count.shown')?.textContent === 'x2'`);
  const { body } = await school.waitFor('/course/lesson/submitexercise');
  expect(JSON.parse(String(body))).toMatchObject({ courseId: '710', exerciseList: [{ exerciseId: '1', result: 'A' }] });
  const { query } = await school.waitFor(/addnoticev1/);
  expect(query).toMatchObject({ type: 'tovrel-live-exercise-show', uid: '1234', exerciseId: '1' });
  await person.clicks({ role: 'button', name: '关闭' });
  await person.sees('再答一次');
});

test('the pupil can mark a place in a lesson, play from there, and delete the mark', async () => {
  await open('marks');
  const time = async () => Number(await client.run(page, `document.querySelector('video')?.currentTime`));
  await client.waitFor(async () => (await time()) > 1);
  await person.clicks('标记');
  await person.sees('标记成功，你还可以添加标签');
  await person.clicks('我没懂');
  await person.sees('可在【回放】或【我的标记】中查看标记处回放 视频，高效复习哦');
  await person.clicks('知道了');
  const { query } = await school.waitFor('/course/lesson/addvideosign');
  const [{ signtime, pictures }] = JSON.parse(query.videoSign) as { signtime: number; pictures: { size: number } }[];
  expect(pictures.size).toBeGreaterThan(10_000);

  await client.waitFor(async () => (await time()) > signtime + 4);
  await person.clicks('标记列表');
  const shown = `00:${String(signtime).padStart(2, '0')}`;
  await person.sees(shown);
  await waitFor(`document.querySelector('.mark-list img').naturalWidth === 1280`);
  // The list must have stopped moving.
  await waitFor('document.getAnimations().length === 0');
  await person.clicks(`从${shown}播放`);
  await client.waitFor(async () => (await time()) < signtime + 4);
  await person.clicks('删除标记');
  await person.clicks('删除');
  await person.sees('当前章节尚未添加标记');
  await client.waitFor(async () => !(await person.reads()).includes('当前章节尚未添加标记'));
});

test('the download widget loads lessons one after the other, and they can be played', async () => {
  let goOn = (): void => undefined;
  const held = new Promise<void>((done) => (goOn = done));
  school.answer(/\/fractions\/.*\.ts$/, async () => void (await held));
  // A player opens only from the home window, and only if no other window is open.
  const [home, ...others] = await client.windows();
  for (const { id } of others) await client.do('close', { window: id });
  page = home.pageId;
  person = new Person(client, page);
  await client.run(page, `location.href = ${JSON.stringify(addressOf('downloads'))}`);
  expect(Number((await school.waitFor(/TOVREL_C_DISK_SIZE_CLICKED/)).query.SIZE)).toBeGreaterThan(0);
  await person.clicks('下载《认识分数》');
  await person.clicks('下载《比较分数的大小》');
  await school.waitFor(/\/fractions\/.*\.ts$/);
  await waitFor(`document.querySelectorAll('.cache-list .card').length === 2`);
  expect(school.requests.filter(({ url }) => url.includes('/comparing/'))).toEqual([]);
  goOn();
  await school.waitFor(/\/comparing\/.*\.ts$/, 30_000);
  await person.clicks({ role: 'tab', name: '已下载' });
  await person.sees('已缓存2/8章');
  const kept = await keptLessons(client, pupil.uid);
  expect(kept.map(({ extInfo, current, total }) => [extInfo?.title, current === total])).toEqual([
    ['认识分数', true],
    ['比较分数的大小', true],
  ]);
  expect(await wholeSegments(kept[0].folder, segmentsOf('fractions'))).toHaveLength(segmentsOf('fractions').length);
  await person.clicks({ role: 'button', name: '播放认识分数' });
  const player = await client.waitFor(async () =>
    (await client.windows()).find(({ url }) => url.includes('videoplayer')),
  );
  await client.waitFor(() => client.run(player.pageId, `document.querySelector('video')?.currentTime > 0`));
});
