// Room pages download course-ware, before class or during it.
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { DownloadReport } from '@/enum/courseware';
import { mirrors, packagePath, type PackageRecord, publish, roomSkin } from '@school/services/packages';
import { zipOf } from '@test/support/archives';
import { clientPath } from '@test/support/clientSystem';
import { askedFor, enciphered, holdBack, lectureConfig, newPackage } from '@test/support/courseware';
import { localFolder, patience, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';
import { openRoom, type Room } from '../room/openRoom';

const school = await schoolOfFile();
/**
 * One client serves nearly all tests, so they share its disk. Each lesson therefore has its own
 * number, from 71 to 78, and the test that clears the folders leaves nothing that a later one
 * relies on.
 */
let room: Room;
let home: number;

beforeAll(async () => {
  room = await openRoom(school);
  home = (await room.client.windows()).find(({ url }) => url.includes('/home'))!.pageId;
  // The switches are set once, before the first download. `json` is declared further down, which
  // works because the hook runs only after the whole module has been evaluated.
  const switches = { ZUZEVOZ_OPTIMIZE: { open: 1, cosCpy: 1, preDownload: 1 } };
  await room.client.run(home, `KCefClient.localData.set('GRAY_CONFIG', ${json(switches)})`);
});

const json = (value: unknown): string => JSON.stringify(value);
/**
 * The default is evaluated at each call, so it is the room that `beforeAll` has opened by then.
 * Tests with a second client pass their own room.
 */
const inTemp = (path: string, { client } = room): string => join(localFolder(client), 'Temp', path);
/**
 * A package of type 81 in lesson 71 is expected in `lecture/71/81_` followed by its digest.
 */
const folderOf = (id: number, { sourceType, digest }: PackageRecord, where = room): string =>
  inTemp(`lecture/${id}/${sourceType}_${digest}`, where);
/**
 * The arguments travel as a JSON list that the page spreads: `execute('getDiskSize')` runs
 * `executeMethod(...["getDiskSize"])`. They must therefore survive JSON.
 */
const execute = (...call: unknown[]) => room.run(`ZI2Dodeve.invokeMethod.executeMethod(...${json(call)})`);
/**
 * Tests empty `school.requests` first and then expect none here, which shows that packages come
 * from the disk.
 */
const packageRequests = () => school.requests.filter(({ path }) => path.startsWith('/courseware/'));

/** All reports that the page gets, up to the last one. Progress is left out, since it depends on time. */
async function download(data: object, method = 'courseware', where = room): Promise<DownloadReport['parameters'][]> {
  // Runs in the page. Each report is put on the list before it is checked for the end, so the
  // closing `finish` or `downloadError` is the last element. A `download` report counts only if it
  // has `allDoneList`.
  const code = `new Promise((done) => {
    const heard = [];
    ZI2Dodeve.invokeMethod.${method}(${json(data)}, ({ event, parameters }) => {
      if (event !== 'download' || parameters.allDoneList) heard.push(parameters);
      if (event === 'finish' || event === 'downloadError') done(heard);
    });
  })`;
  // `do` takes the page and a time limit, so this also works for a room of another client and for
  // long downloads.
  return (await where.client.do('run', { page: where.page, code }, patience)) as DownloadReport['parameters'][];
}

test('a lesson is downloaded despite a broken mirror, sets the room’s skin, and stays on the disk', async () => {
  const skin = await roomSkin();
  // `Promise.all` keeps the order, so the names stand for types 9, 81 and 2. Each `index.html`
  // contains its own type, which would show packages that got mixed up.
  const others = await Promise.all([9, 81, 2, 110, 130].map((type) => newPackage(type, { 'index.html': `${type}` })));
  const [ui, cocos, slides] = others;
  // Only this one package breaks off, and only at the first mirror. The three requests to `static`
  // and the one to `mirror` expected below are the tries there and the change to the next.
  school.answer({ host: mirrors[0], path: packagePath(cocos) }, { body: Buffer.alloc(50_000), cut: true });
  const lesson = lectureConfig(71, { sourceList: [skin, ...others] });

  const reports = await download(lesson);
  expect(reports.map(({ event }) => event)).toEqual(['finishOne', 'finishOne', 'download', 'finish']);
  // The six entries are the skin and the five other packages.
  expect(reports[2]).toMatchObject({ progress: 100, step: 0, allDoneList: Array(6).fill({ status: 2 }) });
  expect(reports[3]).toMatchObject({ uiPackagePath: clientPath(folderOf(71, ui)), AIModelPath: '' });
  expect(askedFor(school, cocos)).toEqual(['static', 'static', 'static', 'mirror']);
  for (const record of others) {
    expect(readFileSync(join(folderOf(71, record), 'index.html'), 'utf8')).toBe(`${record.sourceType}`);
  }
  // The next call names no lesson, so the room has to know its number before.
  await room.run('ZI2Dodeve.CommonData.setLiveRoomId(71)');
  expect(await execute('getNowRuntimeContainer', {})).toMatchObject([
    {
      containerName: 'courseContainer',
      path: clientPath(folderOf(71, cocos)),
      resourcePath: clientPath(folderOf(71, slides)),
    },
    { containerName: 'velkContainer' },
  ]);
  expect(await room.run(`ZI2Dodeve.CommonData.getThemeFileById('theme', 71)`)).toMatchObject({ name: '青草地' });
  const skinFolder = folderOf(71, skin);
  const background = { fileName: 'background', path: clientPath(skinFolder) };
  expect(await execute('getOfflineThemeFile', background)).toBe(
    clientPath(join(skinFolder, 'skin/images/background.svg')),
  );

  // Forgets the requests of the first download, so that what follows counts only the second. Its
  // step is 2 and not 0, since all packages are already there.
  school.requests.length = 0;
  expect((await download(lesson)).at(-1)).toMatchObject({ event: 'finish', step: 2 });
  expect(packageRequests()).toEqual([]);
});

// The lists of errors have exactly one element, so no other report may come before the failure.
// The number after the underscore is the type of the package that failed.
test('a package with a wrong digest, or with names that leave its folder, fails and writes nothing', async () => {
  const [wrong, fine] = await Promise.all([newPackage(81), newPackage(81)]);
  school.answer(packagePath(wrong), { body: 'something else' });
  // The archive itself is published properly, and just the name of its entry leads out of the
  // folder.
  const climbing = await publish(110, await zipOf([{ name: '../x', content: 'outside' }]));
  const errorsOf = async (id: number | string, record: PackageRecord) =>
    (await download(lectureConfig(id, { sourceList: [record] }))).map(({ errType }) => errType);
  expect(await errorsOf(72, wrong)).toEqual(['1005_81']);
  expect(await errorsOf(72, climbing)).toEqual(['1002_110']);
  // The lesson's folder may exist, but neither package may have left anything in it.
  expect(readdirSync(inTemp('lecture/72'))).toEqual([]);
  // A lesson number that is a path fails before any request. The elements are evaluated in order,
  // so the requests are read after the download has failed.
  expect([await errorsOf('../..', fine), askedFor(school, fine)]).toEqual([['1005'], []]);
});

test('lessons that a home or room page has downloaded before class are not requested again in class', async () => {
  const [first, second] = await Promise.all([newPackage(81), newPackage(110)]);
  const lessons = (id: number, record: PackageRecord) => json([{ id, lecture: [record] }]);
  const fromHome = `new Promise((done) => KCefClient.invokeMethod('startPreDownload', ${lessons(1, first)}, done))`;
  expect(await room.client.run(home, fromHome)).toEqual({ id: 1, status: 0 });
  const fromRoom = `new Promise((done) => ZI2Dodeve.invokeMethod.startPreDownload(${lessons(2, second)}, done))`;
  expect(await room.run(fromRoom)).toEqual({ id: 2, status: 0 });
  school.requests.length = 0;
  // Lesson 73 differs from lessons 1 and 2, for which the packages were fetched. They must be
  // found again nevertheless.
  expect((await download(lectureConfig(73, { sourceList: [first, second] }))).at(-1)).toMatchObject({ step: 2 });
  expect(packageRequests()).toEqual([]);
});

test('an AI room gets its model deciphered, and its other packages by the idle download', async () => {
  const model = await newPackage(5, { 'model.json': enciphered('{"ready":true}') });
  // Both packages have type 130 and differ in `tid`. The idle download reports only the second, in
  // a folder named after type and `tid`, not after the digest as in `folderOf`.
  const resourcePackageList = await Promise.all([1, 2].map((tid) => newPackage(130, {}, tid)));
  const lesson = { curResourceId: 74, softwarePackageList: [model], resourcePackageList, downloadVolume: 50 };
  const folder = folderOf(74, model);
  expect((await download(lesson, 'coursewareAI')).at(-1)).toMatchObject({
    event: 'finish',
    AIModelPath: clientPath(folder),
  });
  expect(readFileSync(join(folder, 'model.json'), 'utf8')).toBe('{"ready":true}');
  expect(await room.run('new Promise((done) => ZI2Dodeve.invokeMethod.startIdleDownload(done))')).toEqual([
    { path: clientPath(inTemp('lecture/74/130/2')), sourceType: 130, tid: 2, status: 2 },
  ]);

  const outside = await testFolder();
  // The same enciphered file lies in the lesson's folder and in one outside of the client's. Only
  // the first may be deciphered, and the second must keep its bytes.
  for (const place of [folder, outside]) writeFileSync(join(place, 'a.json'), enciphered('1'));
  writeFileSync(join(outside, 'private.json'), '"private"');
  const decrypted = [folder, outside].map((place) => execute('decryptAI', clientPath(place)));
  expect(await Promise.all(decrypted)).toEqual(['success', null]);
  expect([folder, outside].map((place) => readFileSync(join(place, 'a.json')))).toEqual([
    Buffer.from('1'),
    enciphered('1'),
  ]);
  // `private.json` does exist there, so null means that the place is refused, not that the file is
  // missing.
  expect(await execute('getOfflineThemeFile', { fileName: 'private', path: clientPath(outside) })).toBeNull();
});

test('skins are fetched on request, and of the two requests that clear them only one does', async () => {
  const [one, other] = await Promise.all(['1', '2'].map((text) => newPackage(11, { 'look.json': text })));
  await room.run(`ZI2Dodeve.invokeMethod.DownloadTheme(${json([one])}, 75)`);
  await room.run(`ZI2Dodeve.invokeMethod.downloadThemeV2(${json([{ sourceList: [other], liveRoomIdList: [76] }])})`);
  const looks = `Promise.all([75, 76].map((id) => ZI2Dodeve.CommonData.getThemeFileById('look', id)))`;
  // The files contain just 1 and 2, which are numbers once parsed as JSON. The order is that of
  // the ids 75 and 76.
  await expect.poll(() => room.run(looks), { timeout: patience }).toEqual([1, 2]);

  // A folder that does not belong to the downloads, to show that clearing leaves it alone.
  mkdirSync(inTemp('other'));
  const present = () => ['lecture', 'download', 'other'].filter((name) => existsSync(inTemp(name)));
  // Both calls answer with a number above 0 and delete nothing, including `clearLectureCache`.
  // Only `clearDiskCache` below removes the two folders.
  for (const name of ['getDiskSize', 'clearLectureCache']) expect(await execute(name)).toBeGreaterThan(0);
  expect(present()).toEqual(['lecture', 'download', 'other']);
  expect([await execute('clearDiskCache'), present()]).toEqual([true, ['other']]);
});

test('a download ends when the page stops it, and when the pupil leaves', async () => {
  const record = await newPackage(81);
  // The answer never ends, so the `.partial` file stays until something stops the download. Its
  // disappearance is the sign that the download has ended.
  school.answer(packagePath(record), { body: 'a beginning', endless: true });
  const isUnderWay = () => existsSync(inTemp(`download/81/${record.digest}.zip.partial`));
  const lesson = json(lectureConfig(77, { sourceList: [record] }));
  for (const end of ['stopIt()', 'void ZI2Dodeve.invokeMethod.exitClassRoom()']) {
    // The promise gives a function that stops the download. It is kept on `window` for the later
    // `stopIt()`, and `void` keeps it from becoming the result of the run.
    await room.run(`ZI2Dodeve.invokeMethod.courseware(${lesson}).then((stop) => void (window.stopIt = stop))`);
    await room.client.waitFor(isUnderWay);
    // The page may be closed before it has answered.
    await room.run(end).catch(() => undefined);
    // This is sooner than the client gives up on a silent server.
    await room.client.waitFor(() => !isUnderWay(), 14_000);
  }
  // One request for each round, so a stopped download is not tried again.
  expect(askedFor(school, record)).toEqual(['static', 'static']);
});

test(
  'a client that is killed while it downloads and unpacks does not use incomplete packages afterwards',
  { timeout: 2 * patience },
  async () => {
    // 999 files are named here, and the unpacked folder is expected to hold one more. That many
    // make the unpacking last long enough to be interrupted.
    const count = 1000;
    const files = Object.fromEntries(Array.from({ length: count - 1 }, (_, index) => [`${index}.txt`, `${index}`]));
    const [many, cut] = await Promise.all([newPackage(81, files), newPackage(110)]);
    const lesson = lectureConfig(78, { sourceList: [many, cut] });
    const mend = school.answer(packagePath(cut), { body: 'a beginning', endless: true });
    // `many` is held back until the other package has begun to arrive. The kill then meets one
    // download and one unpacking, both unfinished.
    const release = holdBack(school, many);

    const first = await openRoom(school);
    const namesIn = (path: string) => readdirSync(inTemp(path, first));
    await first.run(`void ZI2Dodeve.invokeMethod.courseware(${json(lesson)})`);
    await first.client.waitFor(() => namesIn('download/110').length > 0);
    release();
    // Asks every 2 ms, because the kill must come soon after the first entry appears in the
    // lesson's folder.
    await expect.poll(() => namesIn('lecture/78').length, { interval: 2, timeout: patience }).toBe(1);
    await first.client.kill();
    const folder = folderOf(78, many, first);
    // The folder may be missing, but under its final name it must be complete. A half-filled one
    // would be taken for a whole package at the next start.
    expect(existsSync(folder) ? readdirSync(folder).length : count).toBe(count);
    expect(namesIn('download/110')).toEqual([`${cut.digest}.zip.partial`]);

    mend();
    // The new client gets the data folder of the killed one. Its step is 1, between the 0 of a
    // first download and the 2 of one that finds everything.
    const second = await openRoom(school, '', { dataDir: first.client.dataDir });
    expect((await download(lesson, 'courseware', second)).at(-1)).toMatchObject({ event: 'finish', step: 1 });
    expect(readdirSync(folder)).toHaveLength(count);
    // Exactly two folders may be there, so nothing is left over from the interrupted unpacking.
    expect(namesIn('lecture/78')).toEqual([`110_${cut.digest}`, `81_${many.digest}`]);
    expect(namesIn('download/110')).toEqual([`${cut.digest}.zip`]);
  },
);
