// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { faults, late, mountPage, type Reply } from '@test/support/homePages';
import { tracking } from '../../sdk/tracking';
import { $openPage } from '../../shell/webPage';
import ProgramPage from './ProgramPage.vue';

// Vitest moves this call above the imports, so the page gets the fake and its calls can be read in
// the last test.
vi.mock('../../shell/webPage', () => ({ $openPage: vi.fn() }));

const FAILED = '哎呀，加载失败了，刷新试一下吧';
/**
 * The title doubles as the practiceIds, so a later request reveals which batch was on show when it
 * was made.
 */
const works = (title: string) => ({
  workList: [{ work: { title, practiceId: 3, subjectId: 41, jumpUrl: '/w' } }],
  practiceIds: title,
});

async function open(changes: Record<string, Reply> = {}) {
  const replies: Record<string, Reply> = { expandentrance: { expand: {} }, worklist: works('甲'), ...changes };
  return { replies, ...(await mountPage(ProgramPage, replies)) };
}

// The steps go from the outside in: first the whole page fails, then only the works, and finally a
// change of batch. The last failure must keep the old batch on show and stop the icon.
test.each(faults)('with %s the page, the works and a change of batch each fail in their way', async (_, fault) => {
  const page = await open({ expandentrance: fault, worklist: fault });
  expect([page.text('.text'), window._loading]).toEqual([FAILED, false]);
  page.replies.expandentrance = { expand: {} };
  await page.click('刷新');
  expect(page.text('.entrance strong, .text')).toBe('创作中心|赛考平台|语法练习|哎呀，作品跑丢了，刷新试一下吧');
  page.replies.worklist = works('甲');
  await page.click('刷新');
  page.replies.worklist = fault;
  await page.click('换一批');
  expect(page.text()).toContain('加载失败，请重试');
  expect([page.text('.work strong'), page.all('.turning')]).toEqual(['甲', []]);
});

test('what has failed loads again when the pupil comes back, and nothing else does', async () => {
  const lost = new Error('lost');
  const page = await open({ expandentrance: lost, worklist: lost });
  const comeBack = async (): Promise<void> => {
    document.dispatchEvent(new Event('visibilitychange'));
    await page.pass();
  };
  page.replies.expandentrance = { expand: {} };
  await comeBack();
  expect(page.text('.entrance strong, .text')).toContain('创作中心');
  page.replies.worklist = works('甲');
  await comeBack();
  await comeBack();
  expect(page.text('.work strong')).toBe('甲');
  // The entrances are asked at the opening and at the first return. The works fail both times and
  // arrive at the second return, which makes three requests; the third return adds none.
  expect([page.asked('expandentrance').length, page.asked('worklist').length]).toEqual([2, 3]);
});

test('another batch shows at once, while its icon turns for a second', async () => {
  const page = await open();
  page.replies.worklist = late(300, works('乙'));
  await page.click('换一批');
  // The new batch arrives after 300 ms, but the icon goes on turning until 1000 ms. The press at
  // 999 ms therefore has no effect, and only two requests are counted: the opening without ids and
  // one change that names 甲.
  await page.pass(999);
  await page.click('换一批');
  expect([page.text('.work strong'), page.all('.turning').length]).toEqual(['乙', 1]);
  await page.pass(1);
  expect(page.all('.turning')).toEqual([]);
  expect(page.asked('worklist').map(({ practiceIds }) => practiceIds)).toEqual([undefined, '甲']);
});

test('the page follows the network, and records without fields leave no odd words', async () => {
  const expandentrance = {
    banner: { bannerList: [{}] },
    expand: { creationCenter: { buttonList: [{}] }, contest: null },
  };
  // The list holds an empty record and a null, and just one card comes of them.
  const page = await open({ expandentrance, worklist: { workList: [{}, null] } });
  await page.setOnline(false);
  expect(page.text('.text')).toBe(FAILED);
  await page.setOnline(true);
  expect([page.all('.work').length, page.all('.arrow, .scrollbar').length]).toEqual([1, 0]);
  expect(document.body.innerHTML).not.toMatch(/undefined|NaN|null/);
});

// The entry with a toast is reported but not opened. The one without a type appears in neither
// list, even though it has a link.
test('what is pressed is reported and opened; an entry with a toast only says it', async () => {
  const buttonList = [
    { type: 1, link: '/1', screenType: 1 },
    { type: 2, link: '/2', toast: '敬请期待' },
    { link: '/3' },
  ];
  const expand = { creationCenter: { buttonList }, fingering: { link: '/f' } };
  // The spy is set before the page is mounted, so that reports made during mounting are counted as
  // well.
  const track = vi.spyOn(tracking, 'track');
  const page = await open({ expandentrance: { banner: { bannerList: [{ bannerId: 7, jumpUrl: '/b' }] }, expand } });
  for (const button of page.all('.program-header button, .work')) button.click();
  await page.pass();
  expect(page.text()).toContain('敬请期待');
  // Each call has a single argument, so flattening leaves a plain list of what was opened. The
  // entrances ask for the login check, while the banner and the work do not.
  expect(vi.mocked($openPage).mock.calls.flat()).toEqual([
    { loadUrl: '/b', isCheckLogin: false },
    { loadUrl: '/1', isCheckLogin: true, screenType: 1 },
    { loadUrl: '/f', isCheckLogin: true },
    { loadUrl: '/w', isCheckLogin: false, type: 1 },
  ]);
  expect(track.mock.calls).toEqual([
    ['GTS_002', { bannerid: 7 }],
    ['GTS_003', { bannerid: 7 }],
    ['GTS_004', { subject_button: '1' }],
    ['GTS_004', { subject_button: '2' }],
    ['GTS_006'],
    ['GTS_007', { worksid: 3, workssubject: 41 }],
  ]);
});
