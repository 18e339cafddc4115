// The network works, but does not reach the school: the router's line is down, or a hotel's login page is in the way.
import { beforeAll, describe, expect, test, vi } from 'vitest';
import { recordings } from '@school/recordings';
import { startSchool } from '@school/server';
import { courses, lessonById } from '@school/world';
import { startClient } from '@test/support/client';
import { homeWindow, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { startRouter } from '@test/support/router';
import { PlaybackRoom } from '../playback/playbackRoom';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 180_000, hookTimeout: 180_000 });

const OFFLINE_PAGE = '/new-front-win-client/';
const school = await schoolOfFile(startSchool);
const router = await startRouter(school);
const { runtime } = router;

test.each([
  ['refused', '网络连接失败'],
  ['silent', '网络连接失败'],
  ['portal', '先登录网络'],
] as const)('a start without internet, line "%s"', async (line, notice) => {
  router.set(line);
  const client = await startClient({ school, runtime });
  const { pageId } = await homeWindow(client, OFFLINE_PAGE);
  const pupil = new Person(client, pageId);
  await pupil.sees(notice);
  for (const [hasNetwork, answer] of [
    [false, '当前网络不可用，请检查网络设置'],
    [true, '正在重新连接'],
  ]) {
    await client.run(
      pageId,
      `Object.defineProperty(navigator, 'onLine', { value: ${hasNetwork}, configurable: true })`,
    );
    await pupil.clicks('刷新');
    await pupil.sees(answer as string);
  }
  expect(school.requests).toEqual([]);
  router.set('up');
  await homeWindow(client);
});

describe('with a kept lesson', () => {
  const { lessonId, rooms } = recordings.threeSplit;
  const { name } = lessonById(lessonId)!;
  let app: HomeApp;

  beforeAll(async () => {
    router.set('up');
    app = await startHomeApp(school, { runtime });
    await app.push(`/course-detail?courseId=${courses.fractions.id}&lessonId=${lessonId}`);
    await app.person.clicks('下载课程');
    for (const _ of Object.keys(recordings)) await app.person.clicks('下载');
    await app.until(`document.body.innerText.split('已下载').length > 3`, patience);
  });

  test('when the network is back after a moment, the page and a half-written text stay', async () => {
    await app.push('/my');
    await app.person.clicks('意见反馈');
    await app.person.types('问题描述', '声音断断续续');
    await app.setOnline(false);
    await app.setOnline(true);
    const now = await app.run<number>('performance.now()');
    await app.until(`performance.now() > ${now + 3500}`);
    expect(await app.run(`document.querySelector('textarea').value`)).toBe('声音断断续续');
    await app.reload();
  });

  /** Plays the lesson, and then stops it at a share of its length. */
  async function watches(share: number): Promise<PlaybackRoom> {
    await app.person.clicks(`播放${name}`);
    const room = await PlaybackRoom.find(app.client);
    await room.stopsAt(rooms[0].video, share);
    return room;
  }

  const hasWatched = (percent: string) =>
    app.until(`/${name}[^]*已观看${percent}%/.test(document.body.innerText)`, patience);

  test('it plays from a home page that is still up, which then knows how far it has been watched', async () => {
    await app.push('/cache');
    router.set('silent');
    await app.run('window.isOld = true');
    await (await watches(0.5)).leaves();
    await homeWindow(app.client);
    await hasWatched('[56]\\d');
    expect(await app.run('isOld')).toBe(true);
  });

  test('it plays from the offline page, which stays until the school has answered', async () => {
    router.set('portal');
    await app.run('void setTimeout(() => location.reload())');
    await homeWindow(app.client, OFFLINE_PAGE);
    await app.person.sees('先登录网络');
    await app.person.clicks('回放缓存');
    const tried = router.tried();
    await app.run(`dispatchEvent(new Event('online'))`);
    await tried;
    // The page shows the latest progress, not that from an earlier visit to the offline page.
    await hasWatched('[56]\\d');
    const room = await watches(0.25);
    router.set('up');
    await school.waitFor('/home', patience);
    await room.seeks(0.75);
    await room.shows(rooms[0].video, 30);
    await room.leaves();
    await app.isUp();
    await homeWindow(app.client);
    await app.push('/cache');
    await hasWatched('[789]\\d');
  });
});
