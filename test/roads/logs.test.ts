// The logs that the client sends to the school's support contain everything about a class, and nothing about the pupil.
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { fromBufferPromise } from 'yauzl';
import { lessons } from '@school/class/lesson';
import { startSchool } from '@school/server';
import { formParts } from '@school/services/form';
import { courses, pupil } from '@school/world';
import { startClient } from '@test/support/client';
import { homeWindow, localFolder, logsOf, patience, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { startRouter } from '@test/support/router';
import { testFolder } from '@test/support/tracks';
import { type HomeApp, startHomeApp } from './home/homeApp';

vi.setConfig({ testTimeout: 240_000 });

const UPLOAD = '/uploader/v1/upload';
const school = await schoolOfFile(startSchool);
const router = await startRouter(school);
/**
 * The first test hands this to all three of its clients, which share one data folder as well.
 */
const { runtime } = router;

/** The log files that the school has got. A log that was sent before its run had ended is sent again, with the rest. */
async function taken(): Promise<Record<string, string>> {
  // Maps the name of a file to its longest text. If one upload has 100 characters of a log and
  // another has 140, the 140 are kept, in whatever order they came.
  const files: Record<string, string> = {};
  for (const upload of school.requests.filter(({ path }) => path === UPLOAD)) {
    const zip = await fromBufferPromise(formParts(upload)[0].content);
    for await (const entry of zip.eachEntry()) {
      const text = String(await buffer(await zip.openReadStreamPromise(entry)));
      // An empty file is listed as well, since 0 >= 0 holds for a name that is new.
      if (text.length >= (files[entry.fileName] ?? '').length) files[entry.fileName] = text;
    }
  }
  return files;
}

/**
 * Opens the course at its live lesson and enters. A view with the room's address counts only when
 * it is wider than one pixel, and the greeting shows that its page has been drawn.
 */
async function entersClass(app: HomeApp): Promise<{ room: Person; pageId: number }> {
  await app.push(`/course-detail?courseId=${courses.fractions.id}&lessonId=${lessons.live}`);
  await app.person.clicks('进入教室');
  const view = await app.client.waitFor(async () => {
    const views = (await app.client.windows()).flatMap((window) => window.views);
    return views.find(({ url, bounds }) => url.includes('/mix-room-live/room') && bounds.width > 1);
  }, patience);
  const room = new Person(app.client, view.pageId, patience);
  await room.sees('林老师好！');
  return { room, pageId: view.pageId };
}

// Three clients run one after the other on the same folder: one loses the network in class, one
// starts without it, and one has it back and must send what both left behind.
test('the logs of a class that lost its network, and of a start without one, are sent at the next start', async () => {
  const dataDir = await testFolder();
  const logFolder = join(localFolder({ dataDir }), 'log');
  const logs = () => readdirSync(logFolder).filter((name) => name.endsWith('.log'));
  const app = await startHomeApp(school, { runtime, dataDir });
  const { room } = await entersClass(app);
  router.set('refused');
  await room.clicks('离开教室');
  // The failed attempt has to be in the log before the client is killed, or the test would not
  // show that a log is kept after a failure.
  await app.client.waitFor(() => logsOf(app.client).includes('日志上传失败'), patience);
  await app.client.kill();
  const ofClass = logs();
  // Read after the client has ended, so the texts are final and can be compared with what the
  // school gets later.
  const texts = ofClass.map((name) => readFileSync(join(logFolder, name), 'utf8'));

  const offline = await startClient({ school, runtime, dataDir });
  await homeWindow(offline, '/new-front-win-client/');
  // Names that the class did not leave behind belong to this second run.
  const ofStart = logs().filter((name) => !ofClass.includes(name));
  await offline.waitFor(
    () =>
      readFileSync(
        join(
          logFolder,
          ofStart.find((name) => name.endsWith('http.log'))!,
        ),
        'utf8',
      ).includes('日志上传失败'),
    patience,
  );
  await offline.kill();
  expect(logs()).toEqual(expect.arrayContaining(ofClass));
  // Nothing may have arrived so far, so whatever is found at the end was sent by the third client.
  expect(await taken()).toEqual({});

  router.set('up');
  const online = await startClient({ school, runtime, dataDir });
  // Sending is over when no package waits in "uploadlog" and only three logs remain in the folder.
  await online.waitFor(
    () => readdirSync(join(localFolder(online), 'uploadlog')).length === 0 && logs().length === 3,
    patience,
  );
  const files = await taken();
  // The logs of the class must arrive unchanged. Those of the start without a network are only
  // compared by name.
  expect(ofClass.map((name) => files[name])).toEqual(texts);
  expect(Object.keys(files)).toEqual(expect.arrayContaining(ofStart));
});

test('the logs of a class contain nothing about the pupil, whatever its pages request and print', async () => {
  const app = await startHomeApp(school);
  await app.push('/my');
  await app.person.sees(pupil.nickname);
  const { room, pageId } = await entersClass(app);
  const record = `fetch('${school.url('www', '/frontcourse/pc/student/userinfodetail')}', { credentials: 'include' })`;
  // Prints the data as an object, as JSON, and each value by itself.
  const print = `({ data }) => {
    console.log(data, JSON.stringify(data), ...Object.values(data));
    return data.studentName;
  }`;
  // The returned name proves that the page really got the pupil's data and printed it. Without
  // that, finding nothing in the logs would mean little.
  expect(await app.client.run(pageId, `${record}.then((answer) => answer.json()).then(${print})`)).toBe(pupil.name);
  await room.clicks('离开教室');
  await school.waitFor(UPLOAD, patience);
  const files = await taken();
  expect(Object.keys(files)).toContain('config.json');
  const { name, nickname, phone, password, idCardTail, birthday, province, city, school: ofTown } = pupil;
  // The last one comes from the service that looks up where the machine is.
  const texts = [name, nickname, phone, password, idCardTail, birthday, province, city, ofTown, '归属地'];
  // A sex or a grade is too short to search for by itself. It counts only behind its key, with one
  // to nine signs between them, as in `sex":"` or the same with backslashes.
  const numbers = [`sex\\W{1,9}${pupil.sex}\\b`, `grade\\W{1,9}${pupil.grade}\\b`];
  // The texts are used as patterns too, so a value with signs such as "+" or "(" would have to be
  // escaped first.
  const toldIn = (file: string) => [...texts, ...numbers].filter((text) => new RegExp(text).test(file));
  expect(Object.values(files).flatMap(toldIn)).toEqual([]);
  // This makes sure that the search works.
  const stored = readFileSync(join(localFolder(app.client), '../config.json'), 'utf8');
  // The client's own file does hold these three, so the patterns match data as it is really
  // written.
  expect(toldIn(stored)).toEqual(expect.arrayContaining([birthday, ...numbers]));
});
