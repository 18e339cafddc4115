// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CachedLesson } from '@kit/playback/lessons';
import { conf } from '../shell/conf';
import { eventBus } from '../shell/eventBus';
import { homeAppStore } from '../shell/store';
import { lessonDownloadManager as manager } from './downloadManager';
import { openLesson, playerAddress } from './openLesson';

const lesson: CachedLesson = { id: '5', uid: 7, path: '/a b.m3u8', lessonId: 12, title: '分 &', courseId: 900 };
const own = 'https://www.korvani.test/mvp?a=1';
const ofRoom = (mvpPlaybackUrl: string) => ({ isMvpCourse: 1, mvpPlaybackUrl });

test.each([
  [{}, true, 'videoplayer?', ''],
  [{ isThree: 1 }, true, 'videoplayer?', ''],
  [{}, false, 'local_videoplayer?', '&isThree=0'],
  [{ isThree: 1 }, false, 'local_videoplayer_tss?', '&isThree=1'],
  [ofRoom(own), true, own, ''],
  [ofRoom(own), false, 'local_videoplayer?', '&isThree=0'],
  [ofRoom('https://elsewhere.test/?'), true, 'videoplayer?', ''],
  [ofRoom('krv://pages/mvp?a=1'), true, 'videoplayer?', ''],
])('the player of %j, while the school answers: %s', async (more, isThere, player, isThree) => {
  const ask = vi.spyOn(window, 'fetch');
  if (isThere) ask.mockResolvedValue(new Response());
  else ask.mockRejectedValue(new TypeError('Failed to fetch'));
  homeAppStore.dispatch('setUid', 7);
  homeAppStore.commit('setVersionCode', '500');
  const address = await playerAddress({ ...lesson, ...more });
  expect(address).toMatch(player === own ? own : `/elearning/course/${player}`);
  const query = '&lessonVideo=%2Fa%20b.m3u8&lessonId=12&lessonName=%E5%88%86%20%26&courseId=900&versionCode=500';
  expect(address.slice(address.indexOf('&lessonVideo'))).toBe(`${query}${isThree}&uid=7`);
});

test('a client that keeps pages elsewhere says where, and only the school’s count', async () => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response());
  const routes = {
    'krv://page/old': { prefix_path: '/v1', value: '/room.html' },
    'krv://out': { host: 'https://a.test', value: '' },
  };
  conf.KCefClient.routingMap = { host: 'https://www.korvani.test', prefix_path: '/v2', routes };
  onTestFinished(() => void delete conf.KCefClient.routingMap);
  const player = async (url: string) => (await playerAddress({ ...lesson, ...ofRoom(url) })).split('&lessonVideo')[0];
  expect(await player('krv://pages/mvp?a=1')).toBe('https://www.korvani.test/v2/mvp.html?a=1');
  expect(await player('krv://page/mvp')).toBe('https://www.korvani.test/v2/mvp.html');
  expect(await player('krv://page/old?a=1')).toBe('https://www.korvani.test/v1/room.html?a=1');
  expect(await player('krv://out?a=1')).toBe(conf.VOD_URL);
  expect(await player(own)).toBe(own);
});

test('the running download pauses for a lesson, and one that is gone meanwhile leaves no mask', async () => {
  const steps: unknown[] = [];
  const note =
    (name: string) =>
    (...args: unknown[]) =>
      void steps.push([name, ...args]);
  eventBus.$on('showLivingLoading', note('mask'));
  vi.spyOn(conf.KCefClient, 'invokeMethod').mockImplementation(note('invoke'));
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(manager, 'isDownloading', 'get').mockReturnValue(true);
  vi.spyOn(manager, 'stopDownload').mockImplementation(() => (steps.push('stop'), Promise.resolve(true)));
  await openLesson(() => ({ ...lesson, integrateRoomCheck: 1, bizLine: '{}' }));
  const request = { offline: true, url: conf.OFFLINE_MIX_URL, uid: 7, id: '5', bizLine: '{}' };
  expect(steps.splice(0)).toEqual([['mask', true], 'stop', ['invoke', 'GoClassRoom', JSON.stringify(request)]]);
  expect(localStorage.current_playback_cache).toContain('a b.m3u8');
  // A second quick click may hit another lesson.
  const another = { ...lesson, integrateRoomCheck: 1, id: '6', path: '/c.m3u8' };
  await openLesson(() => another);
  expect(steps.splice(0)).toEqual([['mask', true], 'stop']);
  expect(localStorage.current_playback_cache).toContain('a b.m3u8');
  // The pupil is back from the player.
  document.dispatchEvent(new Event('visibilitychange'));
  await openLesson(() => another);
  expect(steps.splice(0)).toHaveLength(3);
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response());
  for (const [more, roomType] of [[{}, 1] as const, [ofRoom(own), 3] as const]) {
    document.dispatchEvent(new Event('visibilitychange'));
    await openLesson(() => ({ ...lesson, ...more }));
    expect(steps.splice(0).at(-1)).toEqual(['invoke', 'GoClassRoom', expect.stringContaining('lessonId=12'), roomType]);
  }
  await openLesson(() => undefined);
  expect(steps).toEqual([['mask', true], 'stop', ['mask', false]]);
});
