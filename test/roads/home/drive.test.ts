// Lessons are kept on the pupil's own drive, which is not always plugged in.
import { mkdir, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startSchool } from '@school/server';
import { courses } from '@school/world';
import { clientPath } from '@test/support/clientSystem';
import { patience, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 240_000 });

const school = await schoolOfFile(startSchool);
const folder = await testFolder();
const news = '找不到文件，请连接保存课程的磁盘';
/**
 * Source text for the page, not a value: run gives null while the button is missing, and until
 * waits for it.
 */
const playButton = `document.querySelector('[aria-label="播放认识分数"]')`;

test('a lesson stays in both lists while its drive is away, and plays when it is back', async () => {
  // Renaming the folder stands for pulling out the drive: the files survive under the second name,
  // but the path that the client knows is gone.
  const [drive, elsewhere] = ['STICK', 'elsewhere'].map((name) => join(folder, name));
  await mkdir(join(drive, 'lessons'), { recursive: true });
  let app = await startHomeApp(school);
  // The folder has to be set before the download, which then goes to the drive.
  await app.client.do('store', { set: { cacheVideo: clientPath(join(drive, 'lessons')) } });
  await app.push(`/course-detail?courseId=${courses.fractions.id}`);
  await app.person.clicks({ role: 'button', name: '下载课程' });
  await app.person.clicks({ role: 'button', name: '下载' });
  await app.until(`document.querySelector('.download-course li').innerText.includes('已下载')`, patience);

  // First case: the drive vanishes while the client is not running, and the same data folder
  // brings the list back.
  await app.client.kill();
  await rename(drive, elsewhere);
  app = await startHomeApp(school, { dataDir: app.client.dataDir });
  await app.push('/cache');
  await app.person.clicks('已下载');
  await app.person.sees(news);
  expect(await app.run(playButton)).toBeNull();
  await rename(elsewhere, drive);
  // Nothing is reloaded here, so the page has to notice the drive's return by itself.
  await app.until(playButton, patience);

  // Second case: the drive goes while the play button is already shown. The click must bring the
  // message and open no player window.
  await rename(drive, elsewhere);
  await app.person.clicks('播放认识分数');
  await app.person.sees(news);
  expect(await app.client.windows()).toHaveLength(1);
  // From here on the school answers nothing, so the lesson can only come from the drive. The
  // answer is taken back when the test ends.
  onTestFinished(school.answer(() => true, { drop: true }));
  await app.client.raise('network', 'offline');
  await app.run('dispatchEvent(new Event("offline"))');
  await app.person.sees('可以查看已离线的课程哦');
  await app.person.clicks('回放缓存');
  await app.person.clicks('已下载');
  await app.person.sees(news);
  await rename(elsewhere, drive);
  await app.person.clicks('播放认识分数');
  const player = await app.client.waitFor(
    async () => (await app.client.windows()).find(({ url }) => url.includes('/win-client-player/')),
    patience,
  );
  // A time beyond one second shows that the video really runs; a player that cannot read its file
  // would stay at 0.
  const isPlaying = `document.querySelector('video')?.currentTime > 1`;
  await app.client.waitFor(() => app.client.run(player.pageId, isPlaying), patience);
});
