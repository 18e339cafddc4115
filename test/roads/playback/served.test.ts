// A past lesson that the pupil has not kept: the school's own player, reached from the home application.
import { beforeAll, expect, test, vi } from 'vitest';
import { recordings } from '@school/recordings';
import { startSchool } from '@school/server';
import { patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { type HomeApp, startHomeApp } from '../home/homeApp';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

const school = await schoolOfFile(startSchool);
const soon = { timeout: 30_000 };
let app: HomeApp;

beforeAll(async () => {
  app = await startHomeApp(school);
});

test.for([recordings.single, recordings.threeSplit])('lesson $lessonId plays from the school', async ({ lessonId }) => {
  await app.reload(`/course-detail?courseId=710&lessonId=${lessonId}`);
  await app.person.clicks('看回放');
  const player = await app.client.waitFor(
    async () => (await app.client.windows()).find(({ url }) => url.includes('/elearning/course/videoplayer')),
    patience,
  );
  const time = `document.querySelector('video')?.currentTime`;
  await expect.poll(() => app.client.run(player.pageId, time), soon).toBeGreaterThan(1);
  const person = new Person(app.client, player.pageId);
  await person.clicks('离开教室');
  await person.clicks('离开');
  await expect.poll(async () => (await app.client.windows()).length, soon).toBe(1);
});
