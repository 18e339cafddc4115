// Children who share a computer, and a power cut.
import { existsSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { recordings } from '@school/recordings';
import { startSchool } from '@school/server';
import { brother, courses, lessonById, pupil } from '@school/world';
import { startClient } from '@test/support/client';
import { ownFolder, patience, schoolOfFile } from '@test/support/home';
import { signInAtStart } from '@test/support/signIn';
import { testFolder } from '@test/support/tracks';
import { PlaybackRoom } from '../playback/playbackRoom';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 240_000 });

const school = await schoolOfFile(startSchool);

async function signOut(app: HomeApp): Promise<void> {
  const { person } = app;
  await app.push('/my');
  await person.clicks('退出登录');
  await person.clicks('确认');
  await person.sees('未登录');
}

test('each of two pupils keeps an own place in the lesson that they share, whatever the other does', async () => {
  const { lessonId, rooms } = recordings.single;
  const { name } = lessonById(lessonId)!;
  const app = await startHomeApp(school);

  const arrives = async ({ uid, nickname }: typeof pupil): Promise<void> => {
    await signOut(app);
    signInAtStart(school, uid);
    await app.reload('/my');
    await app.person.sees(nickname);
  };
  const keepsLesson = async (): Promise<void> => {
    await app.push(`/course-detail?courseId=${courses.fractions.id}&lessonId=${lessonId}`);
    await app.person.clicks('下载课程');
    await app.person.clicks('下载');
    await app.until(`document.body.innerText.includes('已下载')`, patience);
    await app.push('/cache');
    await app.person.sees('尚未观看');
  };
  /** Watches the lesson from its beginning, and leaves it at a share of its length. */
  const watchesUntil = async (share: number): Promise<void> => {
    await app.person.clicks(`播放${name}`);
    const room = await PlaybackRoom.find(app.client);
    await room.shows(rooms[0].video, 0);
    await room.stopsAt(rooms[0].video, share);
    await room.leaves();
    await app.person.sees(`已观看${100 * share}%`);
  };

  await keepsLesson();
  await watchesUntil(0.5);
  await arrives(brother);
  await keepsLesson();
  await watchesUntil(0.75);
  await app.person.clicks({ role: 'button', name: `删除${name}` });
  await app.person.clicks({ role: 'button', name: '删除' });
  await arrives(pupil);
  await app.push('/cache');
  await app.person.sees('已观看50%');
});

/** Ends client and browser at once. What the browser has not written yet is lost. */
async function cutPower({ client }: Pick<HomeApp, 'client'>): Promise<void> {
  const browser = readlinkSync(join(ownFolder(client), 'browser/SingletonLock'))
    .split('-')
    .at(-1);
  const ended = client.kill();
  process.kill(Number(browser), 'SIGKILL');
  await ended;
}

test('after a power cut, who has just signed in is signed in, and who has just signed out is not', async () => {
  const dataDir = await testFolder();
  const start = () => startHomeApp(school, { signedIn: false, dataDir });
  const first = await start();
  await first.person.clicks('学习');
  await first.person.clicks('去登录');
  await first.person.clicks('密码登录');
  await first.person.types('请输入手机号', pupil.phone);
  await first.person.types('请输入密码', pupil.password);
  await first.person.clicks({ role: 'button', name: '登录' });
  await first.person.sees('我的课程');
  await first.client.waitFor(() => existsSync(join(ownFolder(first.client), 'login.json')));
  await cutPower(first);

  const second = await start();
  await second.person.clicks('学习');
  await second.person.sees('我的课程');
  // In the end, the browser writes everything that the pages have stored.
  await second.client.kill('SIGTERM');

  const third = await start();
  await signOut(third);
  await cutPower(third);
  // The power fails once more before the browser has written anything.
  const client = await startClient({ school, dataDir });
  await client.waitFor(async () => (await client.windows()).length > 0, patience);
  await cutPower({ client });
  const fourth = await start();
  await fourth.person.clicks('学习');
  await fourth.person.sees('你还没有登录哦～');
  // Otherwise the page has first taken the pupil for signed in, and the school has refused the login.
  expect(await fourth.journal('LogOut')).toEqual([]);
});
