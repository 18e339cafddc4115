// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { faults, late, mountPage, type Reply } from '@test/support/homePages';
import { eventBus } from '../../shell/eventBus';
import { homeAppStore } from '../../shell/store';
import MyPage from './MyPage.vue';

/**
 * Sets the login state in the store before the page is mounted, so the first render already sees
 * it. The changes are spread last and so replace the default replies. The same replies object is
 * handed back, which lets a test swap a reply while the page is open.
 */
async function open(changes: Record<string, Reply> = {}, isLogin = true) {
  homeAppStore.dispatch('setIsLogin', isLogin);
  homeAppStore.dispatch('setUserInfo', {});
  const replies: Record<string, Reply> = { getpage: { keFuUrl: '/help' }, problemfeedback: {}, ...changes };
  const page = await mountPage(MyPage, replies);

  // Acts on the first match only. A string becomes the value; a list of names becomes one-byte
  // files. A real file input takes no plain array, so the files property is redefined on the
  // element, and it must stay configurable because a test may pick files several times.
  async function fill(selector: string, value: string | string[]): Promise<void> {
    const [field] = page.all(selector);
    if (typeof value === 'string') Object.assign(field, { value });
    else
      Object.defineProperty(field, 'files', { configurable: true, value: value.map((name) => new File(['x'], name)) });
    // Vue's v-model listens for input on a textarea but for change on a select, so the wrong event
    // would leave the form's state untouched.
    field.dispatchEvent(new Event(field.matches('textarea') ? 'input' : 'change'));
    await page.pass();
  }

  // By default the form is just complete: type 0 is a real choice, and twenty characters are
  // exactly the lower limit.
  async function describeProblem(text = '字'.repeat(20)): Promise<void> {
    await page.click('意见反馈');
    await fill('select', '0');
    await fill('textarea', text);
  }

  return { replies, fill, describeProblem, ...page };
}

test('signed out, feedback asks for the login; the card follows the store', async () => {
  const page = await open({}, false);
  const emit = vi.spyOn(eventBus, '$emit');
  await page.click('意见反馈');
  expect([page.text('.pupil > :not(.avatar), .avatar button, textarea'), emit.mock.calls]).toEqual([
    '未登录|去登录',
    [['showLogin']],
  ]);
  // The page is not mounted again, so the new card can only come from its watching the store.
  homeAppStore.dispatch('setIsLogin', true);
  await page.pass();
  expect(page.text('.pupil > :not(.avatar)')).toBe('-|退出登录');
});

// Each request stays pending until the test calls the answer it captured, which keeps the state in
// between observable. The refusal with 503 must come first, because the successful round ends with
// the pupil signed out.
test('the card shows that signing out is on its way, and whether it has failed', async () => {
  let answer: (response: Response) => void = () => {};
  vi.stubGlobal('fetch', () => new Promise<Response>((done) => (answer = done)));
  const page = await open();
  for (const [status, after] of [
    [503, '退出登录'],
    [200, '去登录'],
  ] as const) {
    await page.click('退出登录');
    page.all('.btn-content a').at(-1)!.click();
    await page.pass();
    expect(page.text('.pupil .button:disabled')).toBe('正在退出...');
    answer(Response.json({ errNo: 0 }, { status }));
    await page.pass();
    expect(page.text('.pupil > .button:enabled')).toBe(after);
    // The login service takes a second request within a second for a double click.
    await page.pass(1000);
  }
});

// Without a record, the rows for birthday and grade are blank, the place shrinks to its dash, and
// the others say 暂无.
test.each(faults)('with %s the customer service is asked twice, and the profile is empty', async (_, fault) => {
  const page = await open({ getpage: fault, userinfodetail: fault });
  expect([page.asked('getpage').length, window._loading]).toEqual([2, false]);
  expect(page.text()).toContain('网络出现了点问题，请点击右上角刷新重试~');
  await page.click('个人资料');
  expect(page.text('.profile h2, dd')).toBe('暂无|暂无||-||暂无|暂无|暂无');
});

test('the profile is fetched at each opening', async () => {
  const record = {
    uid: 1,
    uname: '小满',
    studentName: '陈小满',
    sex: 2,
    birthday: '2017-5-1',
    city: '杭州',
    grade: '13',
  };
  const page = await open({ userinfodetail: record });
  await page.click('个人资料');
  expect(page.text('dd')).toBe('陈小满|女|2017-05-01|- 杭州|三年级|暂无|暂无|暂无');
  await page.click('陈小满');
  expect(page.text()).toContain('请联系班主任修改');
  await page.click('关闭');
  // The same grade as a number finds no label, since the grades are keyed by text. An unreadable
  // birthday also gives a blank, while an unknown sex gives 暂无. Seeing these values proves that
  // the second opening asked again.
  page.replies.userinfodetail = { ...record, grade: 13, birthday: '不详', sex: 0 };
  await page.click('个人资料');
  expect(page.text('dd')).toBe('陈小满|暂无||- 杭州||暂无|暂无|暂无');
});

test('a feedback needs a type and twenty characters, and is sent without its line feeds', async () => {
  const page = await open();
  // Pairs the hint with the enabled footer buttons; 提交 is missing from the second text as long as
  // the form is incomplete.
  const state = () => [page.text('.tip'), page.text('footer :enabled')];
  await page.describeProblem('字'.repeat(19));
  expect(state()).toEqual(['至少填写20字', '取消']);
  // Ten characters and ten line feeds count as twenty, so 400 - 20 = 380 are left. The line feeds
  // are removed only on sending, which is why the content below has ten characters. Now just the
  // missing type blocks the form.
  await page.fill('textarea', `${'字\n'.repeat(10)}`);
  await page.fill('select', '-1');
  expect(state()).toEqual(['还能输入380字', '取消']);
  await page.fill('select', '0');
  await page.click('提交');
  expect(page.asked('problemfeedback')).toEqual([
    expect.objectContaining({ type: '0', content: '字'.repeat(10), qq: '' }),
  ]);
  // Without pictures the upload is skipped and the field stays undefined. The empty hint and
  // footer show that the form has closed.
  expect([page.asked('uploadfeedback'), page.asked('problemfeedback')[0].pictures, state()]).toEqual([
    [],
    undefined,
    ['', ''],
  ]);
});

test('at most two pictures go up, in the order in which they show', async () => {
  const page = await open({ uploadfeedback: { pictures: ['b', 'c'] } });
  await page.describeProblem();
  await page.fill('[type=file]', ['a']);
  // One picture is already there, so two more would make three, and neither of them is taken.
  // After a is deleted, b moves to the first place and c follows it.
  await page.fill('[type=file]', ['x', 'y']);
  expect(page.text()).toContain('最多只能上传两张');
  await page.fill('[type=file]', ['b']);
  await page.click('删除 a');
  await page.fill('[type=file]', ['c']);
  await page.click('提交');
  // The pictures are sent under their positions, 0 and 1. The rest must hold exactly two fields,
  // which shows that no common parameters are added to an upload.
  const [{ 0: first, 1: second, ...rest }] = page.asked('uploadfeedback');
  expect([(first as File).name, (second as File).name, rest]).toEqual(['b', 'c', { act: 'feedback', os: 'stuwin' }]);
  expect(page.asked('problemfeedback')).toMatchObject([{ pictures: '["b","c"]' }]);
});

// The last row is an object with numbered keys: it counts as a list, and its null is dropped. An
// object with other keys, a text or a number goes back unchanged as JSON.
test.each([
  [{ first: 'b' }, '{"first":"b"}'],
  ['b', '"b"'],
  [7, '7'],
  [{ 1: 'b', 2: null }, '["b"]'],
])('whatever the school calls the pictures, the feedback names them: %j', async (pictures, sent) => {
  const page = await open({ uploadfeedback: { pictures } });
  await page.describeProblem();
  await page.fill('[type=file]', ['a']);
  await page.click('提交');
  expect(page.asked('problemfeedback')).toMatchObject([{ pictures: sent }]);
});

// The reply fails only after a second, so the second press falls while the first request is still
// pending.
test('a feedback that fails says so and stays, and a second press meanwhile sends nothing', async () => {
  const page = await open({ problemfeedback: late(1000, new Error('time-out')) });
  await page.describeProblem();
  for (let presses = 0; presses < 2; presses++) await page.click('提交');
  await page.pass(1000);
  expect(page.asked('problemfeedback')).toHaveLength(1);
  expect(page.text()).toContain('提交失败，请稍后再试');
  expect(page.text('.tip')).toBe('还能输入380字');
});

// An empty list arrives as a successful answer, yet it counts as a failed upload, since the
// feedback would otherwise go out without its picture.
test.each([...faults, ['an empty list', { pictures: [] }]] as typeof faults)(
  'with %s for the pictures nothing is sent, and the form stays filled',
  async (_, uploadfeedback) => {
    const page = await open({ uploadfeedback });
    await page.describeProblem();
    await page.fill('[type=file]', ['a']);
    await page.click('提交');
    expect([page.asked('problemfeedback'), page.all('.loading-mask:not(.gone)')]).toEqual([[], []]);
    expect([page.text('.tip'), page.all('.thumbnail').length]).toEqual(['还能输入380字', 1]);
  },
);
