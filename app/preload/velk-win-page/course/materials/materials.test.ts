// @vitest-environment jsdom
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { h } from 'vue';
import { RouterView } from 'vue-router';
import { faults, late, mountPage, type Reply } from '@test/support/homePages';
import { $vd } from '../../shell/monitoring/tracking';
import { router } from '../../shell/router';
import { homeAppStore } from '../../shell/store';
import AudioPlayer from './previews/AudioPlayer.vue';
import { formatTime } from './previews/formatTime';
import PreviewVideo from './previews/PreviewVideo.vue';
import { fileNameOf } from './records';
import { symbolToUnicode } from './symbolToUnicode';

vi.mock('../VideoPlayer.vue', () => ({ default: { props: ['url', 'options'], render: () => h('video') } }));

test.each([
  ['【赠】课', '<square-brackets-left>赠<square-brackets-right squareRightPitch>课'],
  [
    '第1《a》（上）「」',
    '第1<book-mark-left bookmarkLeftPitch>a<book-mark-right>(上)<left-hook-bracket><right-hook-bracket>',
  ],
  ['课&#xe900;&#xe901;&#xe902;', '课<square-brackets-left squareLeftPitch><square-brackets-right>&#xe902;'],
])('the brackets of %s', (name, drawn) => {
  const parts = symbolToUnicode(name).map(({ text, classes }) => text ?? `<${classes.join(' ')}>`);
  expect(parts.join('').replaceAll('orvo-sell-fonts_', '')).toBe(drawn);
});

test('a saved file has the extension of its address, whatever dots its folders and its query hold', () => {
  expect(fileNameOf({ title: '讲义', fileUrl: 'https://a.b/v1.2/c.pdf?sign=d.e?f.g' })).toBe('讲义.pdf');
});

describe('the pages', () => {
  const COURSE = '/course-detail/course-materials?courseId=7&subjectId=2';
  const video = (title: string) => ({ title, fileType: 4, fileSize: '1MB' });
  const folder = (title: string, more?: object) => ({ pid: 5, title, folderType: 1, fileSize: '0MB', ...more });

  // Loads the pages' scripts before the tests replace the clock.
  beforeAll(async () => {
    homeAppStore.dispatch('setIsLogin', true);
    for (const path of ['/sub-folder/1/other/a', COURSE]) await router.replace(path);
  }, 60_000);

  async function open(given: Record<string, Reply>) {
    const replies: Record<string, Reply> = { preview: {}, ...given };
    await router.replace(COURSE);
    const page = await mountPage(RouterView, replies, router);
    return { ...page, replies, rows: () => page.text('.material') };
  }

  test('the groups come in their order, each with its names and its downloads, and markup stays text', async () => {
    const lesson = [folder('甲', { lessonType: 1, lessonIdx: 3 }), folder('乙', { lessonType: 2 })];
    const afterLesson = [video('后'), { title: '卷', fileType: 1 }, {}];
    const page = await open({ coursematerial: { afterLesson, lesson, beforeLesson: [video('<i>前')] } });
    expect(page.rows()).toBe('<i>前1MB下载|第3节 甲|赠乙|后1MB|卷下载|');
    expect(page.asked('coursematerial')).toMatchObject([{ courseId: '7', os: 'stuwin' }]);
  });

  test('a folder in a lesson is loaded once, and never shown with what another one holds', async () => {
    const page = await open({
      coursematerial: { courseStatus: 2, lesson: [folder('1/2?', { lessonType: 1, lessonIdx: 1, lessonId: 9 })] },
      lessonmaterial: { materialList: [folder('里面'), video('片')] },
      folderinfo: late(1000, { materialList: [video('迟')] }),
    });
    await page.click('第1节 1/2?');
    expect([page.text('h1'), page.rows()]).toEqual(['第1节 1/2?', '里面|片1MB']);
    await page.click('里面');
    expect([page.text('h1'), page.rows(), window._loading]).toEqual(['里面', '', true]);
    expect(router.currentRoute.value.query).toEqual({ courseId: '7', subjectId: '2', courseStatus: '2' });
    await page.click('返回');
    await page.pass(1000);
    expect([page.rows(), window._loading]).toEqual(['里面|片1MB', false]);
    await page.click('返回');
    await page.click('第1节 1/2?');
    expect(page.asked('folderinfo')).toMatchObject([{ pid: '5' }]);
    expect(page.asked('lessonmaterial').map(({ lessonId }) => lessonId)).toEqual(['9', '9', '9']);
  });

  test('opened from its course, it keeps the mask until it has an answer', async () => {
    const preview = { lmFuncBtnInfo: [{ text: '资料', show: true, url: '/course-detail/course-materials' }] };
    const page = await open({ preview, coursematerial: {} });
    await router.replace('/course-detail?courseId=7');
    page.replies.coursematerial = late(8000, { afterLesson: [video('后')] });
    await page.click('资料');
    await page.pass(7000);
    expect(window._loading).toBe(true);
    await page.pass(1000);
    expect([page.rows(), window._loading]).toEqual(['后1MB', false]);
  });

  // An answer without data is an empty list.
  test.each(faults.filter(([name]) => name !== 'no data'))(
    '%s shows no materials at first, and later leaves the list as it was',
    async (_, fault) => {
      const page = await open({ coursematerial: fault });
      expect([page.text('.materials .empty-state'), window._loading]).toEqual(['暂无课程资料哦', false]);
      for (const reply of [{ beforeLesson: [video('前')] }, fault]) {
        page.replies.coursematerial = reply;
        document.dispatchEvent(new Event('visibilitychange'));
        await page.pass();
        expect(page.rows()).toBe('前1MB下载');
      }
      expect(page.asked('coursematerial')).toHaveLength(3);
    },
  );

  test('a folder opens also if it came without an id', async () => {
    const page = await open({ coursematerial: { afterLesson: [folder('后', { pid: '' })] } });
    await page.click('后');
    expect(page.text('h1')).toBe('后');
  });

  test('without a network an empty page offers the cache, and loads by itself when the network is back', async () => {
    const page = await open({ coursematerial: {} });
    const track = vi.spyOn($vd, 'track').mockReturnValue();
    const push = vi.spyOn(router, 'push').mockResolvedValue();
    await page.setOnline(false);
    await page.click('看缓存课程');
    expect([push.mock.calls, track.mock.calls]).toEqual([[['/cache']], [['GTV_007']]]);
    await page.click('刷新', '.materials');
    expect(page.asked('coursematerial')).toHaveLength(2);
    page.replies.coursematerial = { afterLesson: [video('后')] };
    await page.setOnline(true);
    expect(page.rows()).toBe('后1MB');
  });
});

test('the name of a video leaves 2.5 s after it starts, and is back at a pause', async () => {
  const page = await mountPage(() => h(PreviewVideo, { visible: true, previewData: { url: 'a', name: '' } }), {});
  const isHiddenAfter = async (event: string, ms: number) => {
    page.all('video')[0].dispatchEvent(new Event(event));
    await page.pass(ms);
    return page.all('.untitled').length > 0;
  };
  expect(await isHiddenAfter('play', 2499)).toBe(false);
  expect(await isHiddenAfter('playing', 1)).toBe(true);
  expect(await isHiddenAfter('pause', 0)).toBe(false);
});

test('a pointer that rests on a playing video does not keep its name there', async () => {
  const page = await mountPage(() => h(PreviewVideo, { visible: true, previewData: { url: 'a', name: '' } }), {});
  const [video] = page.all('video');
  video.dispatchEvent(new Event('play'));
  await page.pass(3000);
  video.dispatchEvent(new MouseEvent('mousemove', { bubbles: true }));
  await page.pass(2499);
  expect(page.all('.untitled')).toHaveLength(0);
  await page.pass(1);
  expect(page.all('.untitled')).toHaveLength(1);
});

describe('the audio player', () => {
  test('shows times', () => {
    expect([59.9, 75, 3725].map(formatTime)).toEqual(['00:59', '01:15', '1:02:05']);
  });

  /** A sound of 200 s; both bars reach from 0 to 100. */
  async function mountPlayer() {
    const page = await mountPage(() => h(AudioPlayer, { url: 'a' }), {});
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 100, 10));
    const audio = page.all('audio')[0] as HTMLAudioElement;
    Object.defineProperties(audio, { duration: { value: 200 }, pause: { value: () => undefined } });
    async function send(type: string, clientX = 0, selector = 'audio'): Promise<void> {
      page.all(selector)[0].dispatchEvent(new PointerEvent(type, { clientX, bubbles: true, isPrimary: true }));
      await page.pass();
    }
    await send('durationchange');
    return { ...page, audio, send, drawn: () => page.all('.fill').map(({ style }) => style.width) };
  }

  test('a dragged thumb stays with the pointer, and the sound follows when it is let go', async () => {
    const { audio, send, drawn, text } = await mountPlayer();
    await send('pointerdown', 25, '[aria-label=进度]');
    await send('pointerdown', 27, '[aria-label=进度] .thumb');
    await send('pointermove', 62);
    await send('timeupdate');
    expect([drawn()[0], text('.time')]).toEqual(['60%', '00:50 / 03:20']);
    await send('pointermove', 500);
    await send('pointerup');
    expect([drawn()[0], audio.currentTime]).toEqual(['100%', 200]);
  });

  test('the arrow keys move both bars, which the Tab key reaches', async () => {
    const { audio, all, pass } = await mountPlayer();
    async function press(key: string, name: string): Promise<void> {
      const bar = all(`[aria-label=${name}]`)[0];
      bar.focus();
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      await pass();
    }
    for (const key of ['ArrowRight', 'ArrowUp', 'ArrowLeft', 'x']) await press(key, '进度');
    for (const key of ['ArrowDown', 'ArrowLeft', 'ArrowRight']) await press(key, '音量');
    expect([audio.currentTime, audio.volume]).toEqual([10, 0.9]);
    await press('End', '进度');
    for (const key of ['Home', 'ArrowLeft']) await press(key, '音量');
    expect([audio.currentTime, audio.volume]).toEqual([200, 0]);
  });

  test('the volume moves in tenths, and the icon never shows sound where there is none', async () => {
    const { audio, send, drawn, all, ...page } = await mountPlayer();
    const state = () => [audio.volume, audio.muted, drawn()[1], all('.icon-button')[0].getAttribute('aria-label')];
    await send('pointerdown', 34, '[aria-label=音量]');
    await page.click('静音');
    await send('pointerdown', 0, '[aria-label=进度] .thumb');
    await send('pointerup');
    expect(state()).toEqual([0.3, true, '0%', '取消静音']);
    await page.click('取消静音');
    expect(state()).toEqual([0.3, false, '100%', '静音']);
    await page.click('静音');
    await send('pointerdown', 0, '[aria-label=音量] .thumb');
    await send('pointermove', 16);
    expect(state().slice(0, 3)).toEqual([0.5, false, '50%']);
    await send('pointermove', -90);
    await send('pointerup');
    expect(state()).toEqual([0, false, '0%', '取消静音']);
  });
});
