// Past lessons in the school's own player, opened from the home application.
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { recordings } from '@school/recordings';
import { replays } from '@school/replay';
import { startSchool } from '@school/server';
import { lessonById } from '@school/world';
import { patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { type HomeApp, startHomeApp } from '../home/homeApp';
import { PlaybackRoom } from './playbackRoom';

// Opens past lessons from the home application, streamed or downloaded, and checks the player
// together with its chat, questions and widgets. All tests share one application and one school.
// Each test therefore leaves the player at its end, so that the next one finds only the home
// window and cannot pick up an old player.
vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/** The modules that a script in the player's page can request, besides those of the player itself. */
const widgets = [
  ...['common/win-console/win-console', 'common/faultKCef/faultKCef', 'common/scroll-to/scroll-to'],
  ...['common/krv-img-src/krv-img-src', 'common/shot-screen/shot-screen', 'common/global-log/global-log'],
  ...['components/credit-icon/credit-icon', 'components/toast/toast', 'components/bubble/bubble'],
  ...['components/eye-protect/eye-protect', 'components/addition/video-sign-addition'],
  ...['components/live-exercise/live-exercise', 'components/live-exercise/component/answer/answer'],
  ...['components/live-exercise/component/result/result', 'components/class-exam/handleClassExam'],
  ...['components/class-exam/class-exam', 'components/class-exam/before-exam/before-exam'],
  ...['components/class-exam/in-exam/in-exam', 'components/class-exam/after-exam/after-exam'],
  ...['components/slide-subject/slide-subject', 'components/newSub-dialog/newSub-dialog'],
].map((path) => `win-common:widget/${path}`);

const school = await schoolOfFile(startSchool);
let app: HomeApp;

beforeAll(async () => {
  // A pupil abroad sees the school's times, too.
  app = await startHomeApp(school, { env: { TZ: 'America/New_York' } });
});

/**
 * Waits for a window with the player's address, not for its content. Callers still have to wait
 * for the video or the text that they need.
 */
async function player(): Promise<{ page: number; person: Person }> {
  const { pageId: page } = await app.client.waitFor(
    async () => (await app.client.windows()).find(({ url }) => url.includes('/elearning/course/videoplayer')),
    patience,
  );
  return { page, person: new Person(app.client, page) };
}

async function openLesson(lessonId: number): Promise<{ page: number; person: Person }> {
  await app.reload(`/course-detail?courseId=710&lessonId=${lessonId}`);
  await app.person.clicks('看回放');
  return player();
}

async function leave(): Promise<void> {
  // `find` first waits until the room fills the screen, because earlier clicks can get lost.
  await (await PlaybackRoom.find(app.client)).leaves();
  await expect.poll(async () => (await app.client.windows()).length).toBe(1);
}

test.for([recordings.single, recordings.threeSplit])('lesson $lessonId plays from the school', async ({ lessonId }) => {
  const { page, person } = await openLesson(lessonId);
  // Until the video exists, this gives undefined, and the poll simply tries again. A time above 1
  // shows that the lesson really plays.
  const time = `document.querySelector('video')?.currentTime`;
  await expect.poll(() => app.client.run(page, time)).toBeGreaterThan(1);

  // In full screen, the video takes the place of the chat, which then comes back.
  const run = (code: string) => app.client.run(page, code);
  // Looks at the first message only. If there is none, the comparison with undefined is false, so
  // a chat that was removed counts as hidden, too.
  const chat = `document.querySelector('#js-chatroom li')?.getBoundingClientRect().top > 0`;
  await app.client.waitFor(() => run(chat), patience);
  await person.clicks('全屏');
  await app.client.waitFor(() => run(`document.fullscreenElement && !(${chat})`), patience);
  // Presses Escape several times, since the browser ignores keys while it is still entering the full screen.
  await app.client.waitFor(async () => {
    // Each attempt presses the key again before it looks.
    await app.client.press(page, 'Escape');
    return run('document.fullscreenElement === null');
  }, patience);
  await app.client.waitFor(() => run(chat), patience);
  await leave();
});

test('questions and chat messages from the class appear at their time, as plain text', async () => {
  const { lessonId } = recordings.single;
  const { chat, questions } = replays[lessonId]!;
  const [{ from, to }] = questions;
  // Put into the page as HTML, this would become an image and its text would be gone. The test
  // later looks for these very characters among what the pupil reads.
  const markup = '<img src="" onerror="document.title = 1">';
  const said = [...chat, { second: 3, who: 'le', text: markup } as const];
  // The table of replays is shared by the tests in this process, so the old chat is put back even
  // if this test fails. The change must come before the lesson is opened.
  replays[lessonId]!.chat = said;
  onTestFinished(() => void (replays[lessonId]!.chat = chat));

  const { page, person } = await openLesson(lessonId);
  const run = (code: string) => app.client.run(page, code);
  // The player's script sets this object, and the listener below can be added only after that.
  await app.client.waitFor(() => run('Boolean(window.GLOBAL_VUE)'), patience);
  // Notes the state for each update of the chat. The timeout lets the page draw the messages and
  // the card of that second before they are counted.
  await run(`window.seen = []; GLOBAL_VUE.on('update_chat_record', (second) => setTimeout(() => seen.push({
    second,
    lines: document.querySelectorAll('#js-chatroom li').length,
    hasCard: Boolean(document.querySelector('.answer-card, .result')),
  })))`);
  await person.sees('单选题');
  await person.clicks('暂停');
  await person.clicks('B');
  // Choosing A must replace B, since the answer sent next has to be shown as right.
  await person.clicks('A');
  await person.clicks('提交');
  await app.client.waitFor(() => run(`Boolean(document.querySelector('[aria-label=回答正确]'))`));
  // The lesson lasts 40 seconds, so a mark at 12.5% of the bar stands at second 5.
  expect(await run(`[...document.querySelectorAll('.vod-line .mark')].map(({ style }) => style.left)`)).toEqual([
    '12.5%',
  ]);
  await person.clicks('播放');
  // Goes on past the end of the question, so that the records also cover the moment when the card
  // disappears.
  await app.client.waitFor(() => run(`seen.at(-1).second > ${to}`), patience);

  const seen = (await run('seen')) as { second: number; lines: number; hasCard: boolean }[];
  const [first] = seen;
  // Counts from the first record, as some messages may be there already. If that one is from
  // second 2, the added message of second 3 raises the number of lines by one in each record from
  // second 3 on. The card belongs to the seconds from `from` up to, but not including, `to`.
  const expected = seen.map(({ second }) => ({
    second,
    lines: first.lines + said.filter((one) => one.second > first.second && one.second <= second).length,
    hasCard: second >= from && second < to,
  }));
  expect(seen).toEqual(expected);
  expect(await person.reads()).toContain(markup);
  // The application runs in the time zone of New York, yet the first message must carry the
  // school's time.
  expect(await run(`document.querySelector('#js-chatroom time').textContent`)).toMatch(/ 19:00:01$/);

  const asked = await school.waitFor('/course/lesson/videomap');
  expect(asked.query).toMatchObject({ os: 'stuwin', vcname: '1.0.0', lessonId: `${lessonId}`, courseId: '710' });
  // The details travel in the query alone, and the body stays empty.
  expect(asked.body).toHaveLength(0);
  await leave();
});

test('a kept lesson plays from the disk, with the questions from the school', async () => {
  const { lessonId } = recordings.single;
  const { name } = lessonById(lessonId)!;
  await app.reload('/course-detail?courseId=710');
  await app.person.clicks('下载课程');
  await app.person.clicks('下载');
  await app.person.sees('已下载');
  await app.person.clicks('查看下载列表');
  await app.person.clicks({ role: 'tab', name: '已下载' });
  // Without this, the lesson would continue where it was left, which is after the question.
  await app.run(`localStorage.removeItem('vod_player_record_list')`);
  await app.person.clicks(`播放${name}`);
  const { page, person } = await player();
  await expect.poll(() => app.client.run(page, `document.querySelector('video')?.currentTime`)).toBeGreaterThan(1);
  // The address of the client's own host, not the school's, shows that the video comes from the
  // disk.
  expect(await app.client.run(page, `document.querySelector('video').src`)).toMatch(/^https:\/\/client\.invalid\//);
  await person.sees('单选题');

  // A script in the page shows a widget that the player itself does not need.
  const run = (code: string) => app.client.run(page, code);
  // The library must not be loaded for the player alone, but only once a widget asks for it. Hence
  // the same check gives false before the requests and true after them.
  const isLoaded = `performance.getEntriesByType('resource').some(({ name }) => name.includes('/library-'))`;
  expect(await run(isLoaded)).toBe(false);
  const ofPlayer = ['alert/alert', 'download/download'].map((path) => `win-client-player:widget/common/${path}`);
  const names = [...widgets, ...ofPlayer];
  // Fails if a single module cannot be loaded. The last step returns undefined, so that the
  // modules themselves are not handed back to the test.
  await run(`Promise.all(${JSON.stringify(names)}.map(request)).then(() => undefined)`);
  expect(await run(isLoaded)).toBe(true);
  // Draws the dialog with the `vue` module that the page itself provides. Its button for closing
  // calls `onClose`, which removes the small application, so the text must vanish afterwards.
  await run(`(async () => {
    const { createApp, h } = await request('win-common:widget/common/vue/vue');
    const dialog = await request('win-common:widget/components/newSub-dialog/newSub-dialog');
    const app = createApp(() => h(dialog, { show: true, onClose: () => app.unmount() }, { content: () => '请大声跟读' }));
    app.mount(document.body.appendChild(document.createElement('div')));
  })()`);
  await person.sees('请大声跟读');
  await person.clicks({ role: 'button', name: '关闭' });
  await app.client.waitFor(() => run(`!document.body.textContent.includes('请大声跟读')`));
  await leave();
});
