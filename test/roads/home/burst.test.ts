// Ten lessons are clicked in a burst, while the page is loaded anew and the client is killed.
import { expect, test, vi } from 'vitest';
import { segmentsOf } from '@school/media/videos';
import { startSchool } from '@school/server';
import { courses, pupil } from '@school/world';
import { patience, schoolOfFile } from '@test/support/home';
import { keptLessons, wholeSegments } from '../lessons/downloads';
import { addTenLessons, tenLessons } from '../lessons/tenLessons';
import { type HomeApp, startHomeApp } from './homeApp';

vi.setConfig({ testTimeout: 300_000 });

const school = await schoolOfFile(startSchool);
const SEGMENT_DELAY_MS = 200;
addTenLessons(school, SEGMENT_DELAY_MS);

let app: HomeApp;

async function openDownloads(): Promise<void> {
  await app.push(`/course-detail?courseId=${courses.fractions.id}`);
  await app.person.clicks({ role: 'button', name: '下载课程' });
  await app.until('document.querySelector(".download-course li")');
}

async function download(count: number): Promise<void> {
  // A row that has been clicked changes its label, so the next click with the same name reaches
  // the next row.
  for (let n = 0; n < count; n++) await app.person.clicks({ role: 'button', name: '下载' });
}

/** The labels of all rows. */
const labels = (): Promise<string[]> =>
  app.run(`[...document.querySelectorAll('.download-course li')].map((row) => row.lastElementChild.innerText)`);

const finished = async (): Promise<number> => (await labels()).filter((label) => label === '已下载').length;

/** What is offered for play is whole, and no lesson is there twice. */
async function check(): Promise<void> {
  const lessons = await keptLessons(app.client, pupil.uid);
  // A lesson that is kept twice makes the set smaller than the list.
  const ids = lessons.map(({ extInfo }) => extInfo?.lessonId);
  expect(new Set(ids).size).toBe(ids.length);
  const segments = segmentsOf('adding');
  // A lesson without a known total gets 0 and is skipped. Those that count as complete must have
  // all their segments on disk, and the list of 'adding' serves for each of them.
  for (const { total = 0, current = 0, folder } of lessons) {
    if (total > 0 && current === total) expect(await wholeSegments(folder, segments)).toHaveLength(segments.length);
  }
}

test('none is lost, none is there twice, and none is offered for play before it is whole', async () => {
  app = await startHomeApp(school);
  await openDownloads();
  await download(6);
  // With one lesson finished and others still open, the reload meets both kinds.
  await app.client.waitFor(async () => (await finished()) >= 1, patience);
  await app.reload();
  await check();
  await openDownloads();
  // A row that offers the download again would be a lesson that the reload has lost. Just the
  // first six are looked at, because the other four have not been clicked.
  await app.client.waitFor(async () => !(await labels()).slice(0, 6).includes('下载'));

  // With these three, nine lessons have been asked for, and the last of them is tenLessons[8].
  await download(3);
  // The last of them has only just been taken on.
  await app.until(`localStorage.download_loading_list.includes('${tenLessons[8].title}')`);
  await app.client.kill();
  // The argument is read before app is replaced, so the new client goes on with the data folder of
  // the killed one.
  app = await startHomeApp(school, { dataDir: app.client.dataDir });
  await check();
  await openDownloads();
  await app.client.waitFor(async () => !(await labels()).slice(0, 9).includes('下载'));

  // The tenth lesson is clicked after the restart, which shows that the list still takes new ones
  // beside those it resumed.
  await download(1);
  await app.client.waitFor(async () => (await finished()) === tenLessons.length, 2 * patience);
  await check();
  // The labels come from the page and this count from the kept files, and both must arrive at ten.
  expect(await keptLessons(app.client, pupil.uid)).toHaveLength(tenLessons.length);
});
