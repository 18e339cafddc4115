/*
 * Drives the course-ware containers of a room with signals and checks what becomes of them. A
 * pushed signal reaches the client, which opens, updates or closes a container page, and the page
 * records its calls and paints itself. The tests therefore look from three sides: the calls
 * recorded in the page, the colour of one pixel of the window, and the notices that the room page
 * gets. School, pupil and the two software packages are shared, so rooms are closed before each
 * test. In a live class the packages have to be on the disk before the room is bootstrapped.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { School } from '@school/server';
import { type PackageRecord, packagePath, publish } from '@school/services/packages';
import { pixel } from '@test/support/pictures';
import { startTrialSchool } from '@test/support/trial/school';
import { patience, Pupil } from '../room/classes';
import { colourPackage, container, course, quiz } from './containerPage';
import { Lecture, recordedCourse } from './lecture';

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

/**
 * The slides run in the first container and the interactions in the second, which lies over the
 * slides while it is open.
 */
const [COURSE, QUIZ] = ['courseContainer', 'ggbContainer'];
/**
 * Green belongs to the room page and shows when no container covers it. Blue is the background of
 * a container page that no signal has painted yet.
 */
const [ROOM_COLOUR, FIRST_COLOUR] = ['#00ff00', '#0000ff'];

let school: School;
let pupil: Pupil;
let software: PackageRecord[];
beforeAll(async () => {
  school = await startTrialSchool();
  pupil = await Pupil.start(school);
  // The order matters: the test of the AI lesson takes the package of the interactions as
  // `software[1]`.
  software = [await container(81, course), await container(113, quiz)];
});
afterAll(() => school.close());

beforeEach(() => pupil.closeRooms());

const poll = <Value>(look: () => Promise<Value>) => expect.poll(look, { timeout: patience });

/**
 * Looks in the first room window only. The result is undefined if there is no room or if the
 * container is closed, which the tests use to check a closing.
 */
const viewOf = async (name: string) =>
  (await pupil.rooms())[0]?.views.find(({ url }) => url.includes(`__browserViewName__=${name}`));

const pageOf = async (name: string) => (await pupil.client.waitFor(() => viewOf(name), patience)).pageId;

/** Waits until a container has got so many calls, and returns them. */
const calls = (name: string, count: number) =>
  pupil.client.waitFor(
    async () => pupil.client.run(await pageOf(name), `calls.length >= ${count} && calls`),
    patience,
  ) as Promise<[string, unknown][]>;

/**
 * With a count of 0 this does not wait for calls but returns the hooks recorded so far, which
 * shows what has not happened yet.
 */
const hooks = async (name: string, count: number) => (await calls(name, count)).map(([hook]) => hook);

/**
 * The point (100, 100) lies inside both the container's 200 by 200 view and the room's 300 by 300,
 * so it has the colour of whichever is on top.
 */
const shows = ({ window }: Lecture, colour: string) =>
  poll(async () => pixel(await pupil.client.picture(window.id), 100, 100)).toBe(colour);

const told = async (lecture: Lecture, event: string) =>
  (await lecture.updates()).filter((update) => update.event === event).map(({ data }) => data);

/**
 * Only the event 'finish' settles the promise, so a download that fails shows itself as a test
 * that runs out of time.
 */
const download = (lecture: Lecture, method: string, description: object) =>
  lecture.run(`new Promise((done) => ZI2Dodeve.invokeMethod.${method}(${JSON.stringify(description)},
    ({ event }) => event === 'finish' && done()))`);

/** Downloads the course-ware, but not the resources of its interactions. */
function downloadLesson(lecture: Lecture, resourcePackageList: PackageRecord[]) {
  // The id of the live room serves as the resource's id in the lesson and in `curResourceId`, and
  // the two must agree.
  const id = lecture.setup.liveRoomId;
  const lesson = { resourceId: id, resourceSplitConfig: 1, sourceList: software, softwarePackageList: software };
  return download(lecture, 'courseware', { curResourceId: id, resource: [{ ...lesson, resourcePackageList }] });
}

/** Enters a live class whose course-ware is on the disk, but not the resources of its interactions. */
async function enter(resourcePackageList: PackageRecord[] = []): Promise<Lecture> {
  // The order is fixed: the course-ware is downloaded first, then the watcher is set so that
  // `periods` also holds the notices of the containers' opening, and only then do the bootstrap,
  // the start and the connection follow.
  const lecture = await Lecture.open(pupil);
  await downloadLesson(lecture, resourcePackageList);
  await lecture.run(`document.body.style.background = '${ROOM_COLOUR}';
    window.periods = [];
    ZI2Dodeve.invokeMethod.watchSignalContainerChange((notice) => periods.push(notice));
    ZI2Dodeve.bvManager.updateBrowserView({ name: 'room', bounding: { x: 0, y: 0, width: 300, height: 300 } })`);
  await lecture.bootstrap();
  await lecture.start();
  await lecture.connected();
  return lecture;
}

test('signals turn the slides, and open an interaction whose package has to be downloaded first', async () => {
  const resources = await colourPackage(7, '#ff0000');
  const lecture = await enter([resources]);
  const { live, setup } = lecture;
  // Entering the class sets up the slides alone, whose package is number 81. The interaction's
  // container waits for its start signal.
  expect(await told(lecture, 'INIT_CONTAINER_SETUP')).toEqual([{ status: 0, data: { 81: true } }]);
  expect(await calls(COURSE, 1)).toMatchObject([['BOOTSTRAP', { lessonId: setup.lessonId, isPlayback: 0 }]]);
  await shows(lecture, FIRST_COLOUR);
  live.push({ sig_no: course.update, data: { colour: '#ffff00' } });
  await shows(lecture, '#ffff00');

  // Knowing of a package is not enough to fetch it: before the start signal nothing has been
  // requested.
  expect(school.requests.map(({ path }) => path)).not.toContain(packagePath(resources));
  live.push({ sig_no: quiz.start, data: { tid: 7, interactId: 70 } });
  await shows(lecture, '#ff0000');
  // The notices about the package have status 1 and then 2 here. Where the download fails, in a
  // later test, 1 is followed by 3.
  expect(await told(lecture, 'SIGNAL_RESOURCE_INTERCEPT')).toMatchObject([1, 2].map((status) => ({ tid: 7, status })));
  live.push({ sig_no: quiz.update, data: { tid: 7, step: 2 } });
  live.push({ sig_no: quiz.reset });
  // The start signal opens the page with BOOTSTRAP, and the data of the signal is in `pageInfo`.
  // The reset was pushed without data, so its hook gets null.
  expect(await calls(QUIZ, 3)).toMatchObject([
    ['BOOTSTRAP', { interactId: 70, pageInfo: { tid: 7, interactId: 70 } }],
    ['UPDATE', { data: { step: 2 } }],
    ['RESET', null],
  ]);
  live.push({ sig_no: quiz.close });
  // The slides have kept their yellow underneath while the interaction was open.
  await shows(lecture, '#ffff00');
  live.push({ sig_no: course.reset });
  // RESET does not repaint the page, so green can appear only because the view of the slides no
  // longer covers the room.
  await shows(lecture, ROOM_COLOUR);
  await poll(() => lecture.run('periods.slice(-2)')).toEqual(
    [0, 1].map((status) => ({ name: COURSE, wantAction: 2, status, extInfo: {} })),
  );
  expect(await viewOf(QUIZ)).toBeUndefined();
  await lecture.leave();
});

test('the teacher’s drawings on a slide wait until the slide has been downloaded', async () => {
  const slide = await colourPackage(7, '#ff4000');
  const lecture = await enter([slide]);
  let send = () => {};
  const sent = new Promise<void>((done) => (send = done));
  // The answer is held until `send` is called, and then the undefined result leaves the request to
  // the usual answer. `school.answer` returns a function that removes the answer, which is called
  // when the test ends, even if it fails.
  onTestFinished(school.answer(packagePath(slide), () => sent.then(() => undefined)));
  lecture.live.push({ sig_no: course.update, data: { tid: 7 } });
  lecture.live.push({ sig_no: course.normal, data: { n: 1 } });
  // Once the request has come in, the download is under way but cannot finish, so a missing UPDATE
  // on the next line is due to waiting and not to chance.
  await school.waitFor(packagePath(slide), patience);
  expect(await hooks(COURSE, 0)).toEqual(['BOOTSTRAP']);
  send();
  // The drawings come after the UPDATE of their slide. The other way round they would land on the
  // slide before.
  expect(await hooks(COURSE, 3)).toEqual(['BOOTSTRAP', 'UPDATE', 'signals']);
  await lecture.leave();
});

test('an interaction opens again with the pupil’s next try for its package, and keeps that until it is closed', async () => {
  // Both packages have the tid 7 and differ only in colour, so the colour tells which of them is
  // in use.
  const [first, next] = [await colourPackage(7, '#800000'), await colourPackage(7, '#808000')];
  const lecture = await enter([first]);
  const { live } = lecture;
  const mend = school.answer(packagePath(first), { status: 503 });
  live.push({ sig_no: quiz.start, data: { tid: 7 } });
  await poll(() => told(lecture, 'SIGNAL_RESOURCE_INTERCEPT')).toMatchObject([{ status: 1 }, { status: 3 }]);
  // The interaction opens although its package could not be downloaded.
  await calls(QUIZ, 1);
  mend();
  const retry = { event: 'RETRY_TID_RESOURCE_INTERCEPT', data: { tid: 7 } };
  await lecture.run(`ZI2Dodeve.invokeMethod.lectureRenderUpdate(${JSON.stringify(retry)})`);
  await shows(lecture, '#800000');

  await downloadLesson(lecture, [next]);
  // Run in the page of the interaction, this reads the file again through the path that its
  // BOOTSTRAP was given. It must still be the first package, although the next one is already on
  // the disk.
  const colour = `fetch(folderOf(calls[0][1]) + '133/7/colour.txt').then((answer) => answer.text())`;
  expect(await pupil.client.run(await pageOf(QUIZ), colour)).toBe('#800000');
  live.push({ sig_no: quiz.close });
  await poll(() => viewOf(QUIZ)).toBeUndefined();
  // Opened anew, the interaction takes the package that was downloaded last.
  live.push({ sig_no: quiz.start, data: { tid: 7 } });
  await shows(lecture, '#808000');
  await lecture.leave();
});

test('a container gets the signals from its start at once, can be closed by another page, and may hang', async () => {
  const lecture = await enter();
  const { live } = lecture;
  // `hold` keeps BOOTSTRAP unanswered, so the three signals that follow have to wait for the
  // container.
  live.push({ sig_no: quiz.start, data: { hold: true } });
  for (const n of [1, 2, 3]) live.push({ sig_no: quiz.normal, data: { n } });
  await poll(() => lecture.run('periods.length')).toBe(8);
  // `release()` returns nothing, so the `true` after the comma is what ends the wait.
  await pupil.client.waitFor(async () => pupil.client.run(await pageOf(QUIZ), 'release(), true'), patience);
  // The signals that had to wait come together as one list, in a single call and in their order.
  expect(await calls(QUIZ, 2)).toMatchObject([
    ['BOOTSTRAP', {}],
    ['signals', [1, 2, 3].map((n) => ({ data: { n } }))],
  ]);

  // This hook is never released, so the RESET behind it can run only after the client has given up
  // waiting.
  live.push({ sig_no: quiz.update, data: { hold: true } });
  live.push({ sig_no: quiz.reset });
  live.push({ sig_no: course.update, data: { colour: '#ffff00' } });
  // The slides get their UPDATE although the interaction hangs: a stuck container does not hold up
  // the other.
  expect(await hooks(COURSE, 2)).toEqual(['BOOTSTRAP', 'UPDATE']);
  expect(await hooks(QUIZ, 4)).toEqual(['BOOTSTRAP', 'signals', 'UPDATE', 'RESET']);
  expect(await told(lecture, 'CONTAINER_TIMEOUT')).toMatchObject([{ timeout: true, name: QUIZ, task: 'UPDATE' }]);

  // The same call is made from two pages: the lecture's page closes the interaction, and the page
  // of the window tries a name that does not exist and gets a rejection with a bare text.
  const close = (name: string) => `ZI2Dodeve.containerManager.close({ name: '${name}', type: 1 })`;
  expect(await lecture.run(close(QUIZ))).toBe('');
  expect(await viewOf(QUIZ)).toBeUndefined();
  expect(await pupil.client.run(lecture.window.pageId, `${close('other')}.catch(String)`)).toBe('目标容器不存在');

  // The pupil can leave the class even if a page hangs in its script.
  await pupil.client.run(await pageOf(COURSE), 'window.receiveSignal = () => { for (;;); }; 0');
  // The endless loop starts when this signal is delivered, so the container is really stuck when
  // the pupil leaves.
  live.push({ sig_no: course.normal });
  await poll(() => lecture.run('periods.at(-1)')).toMatchObject({ name: COURSE, wantAction: 0, status: 1 });
  await lecture.leave();
});

test('the room page is told if an interaction crashes; if the slides crash, the class is entered again', async () => {
  const { client } = pupil;
  const lecture = await enter();
  lecture.live.push({ sig_no: quiz.start });
  await calls(QUIZ, 1);
  await client.do('crash', { page: await pageOf(QUIZ) });
  // A crash is told to the room page by the same event as a hook that takes too long, but with the
  // type 'browserView'.
  await poll(() => told(lecture, 'CONTAINER_TIMEOUT')).toMatchObject([{ name: QUIZ, type: 'browserView' }]);
  // After the close signal the container can be started again, and the new colour proves that a
  // fresh page has taken the place of the crashed one.
  lecture.live.push({ sig_no: quiz.close });
  await poll(() => viewOf(QUIZ)).toBeUndefined();
  lecture.live.push({ sig_no: quiz.start, data: { colour: '#ff00ff' } });
  await shows(lecture, '#ff00ff');

  await client.do('crash', { page: await pageOf(COURSE) });
  // When the slides crash, the whole window is replaced, so the test waits for a room with another
  // id.
  await client.waitFor(async () => (await pupil.rooms()).find(({ id }) => id !== lecture.window.id), patience);
  const again = await pupil.inRoom(lecture.setup.lessonId);
  // No course-ware has been opened in the new window yet.
  expect(again.views).toEqual([]);
  await pupil.leave(again);
  await pupil.atHome();
});

/**
 * One JSON object a line; the first gives the version of the format and the others are signals.
 */
const signalFile = (...lines: object[]) => ({ 'merge_signal.txt': lines.map((one) => JSON.stringify(one)).join('\n') });

test('a recorded lesson turns its slides, and tells the pupil if an interaction is missing', async () => {
  const turn = (time_produce: number, data: object) => ({ time_produce, signal_data: { sig_no: course.update, data } });
  // The first signal belongs to an interaction that is marked below as excluded from playback, the
  // second paints a slide.
  const signals = signalFile({ version: 2 }, turn(100, { interactId: 5 }), turn(200, { colour: '#00ffff' }));
  const packages = [...software, await publish(10, signals)];
  const lecture = await Lecture.open(pupil, { courseConfig: recordedCourse, packages });
  await lecture.run(`window.notices = [];
    ZI2Dodeve.invokeMethod.notice((text) => notices.push(text));
    ZI2Dodeve.CommonData.setInteractAnswerStatus([{ interactId: 5, excludeInPlayback: 1, interactType: '投票' }])`);
  await lecture.bootstrap();
  await lecture.start();
  await poll(() => told(lecture, 'INIT_CONTAINER_SETUP')).toHaveLength(1);
  // Moves the player to 1000, past both signals at 100 and 200, so they are due at once.
  await lecture.run('ZI2Dodeve.signalPlayer.update(1000)');
  await shows(lecture, '#00ffff');
  // Two signals were due but there is only one UPDATE. For the excluded interaction the pupil gets
  // a notice instead, which names its `interactType`.
  expect(await calls(COURSE, 2)).toMatchObject([
    ['BOOTSTRAP', { isPlayback: 1 }],
    ['UPDATE', {}],
  ]);
  expect(await lecture.run('notices')).toContain('回放暂不支持投票哦\n请在直播中参与');
  await lecture.leave();
});

test('the page of an AI lesson opens and closes its interactions', async () => {
  const line = (sig_no: number, data: object) => ({ signal_type: 0, signal_data: { sig_no, data } });
  // Here the signals carry no time. The page plays them by `interactId`, and the third is an
  // update for an interaction that nobody has started.
  const signals = signalFile(
    { version: 3 },
    line(course.update, { interactId: 1 }),
    line(quiz.start, { interactId: 2, tid: 8 }),
    line(quiz.update, { interactId: 3 }),
  );
  const softwarePackageList = [
    await container(85, course),
    software[1],
    await publish(10, signals),
    await publish(13, { 'map.txt': '{"first":"0.txt"}', '0.txt': 'thumbnail' }),
  ];
  const [lessonId, liveRoomId] = [8001, 80010];
  const lcsConfig = [school.live.room(liveRoomId).config(1)];
  const options = { isAI: true, lessonId, liveRoomId, lcsConfig };
  const lecture = await Lecture.open(pupil, { lessonId, liveRoomId, query: { ai: 1 }, options });
  const resourcePackageList = [await colourPackage(8, '#ff8000')];
  await download(lecture, 'coursewareAI', { curResourceId: liveRoomId, softwarePackageList, resourcePackageList });
  const ask = (call: string) => lecture.run(`ZI2Dodeve.aiSignalPlayer.${call}`);
  const play = (action: string, data = {}) => ask(`playAction(${JSON.stringify({ action, data })})`);
  const done = { status: 0, data: {} };

  await lecture.bootstrap();
  await lecture.start();
  // The recorded signal has no colour. The one in `extData` is added to its data before the
  // container gets it.
  expect(await play('send', { interactId: 1, extData: { colour: '#800080' } })).toEqual(done);
  // No waiting is needed: when `playAction` has answered, the container already has its hook.
  expect(await calls(COURSE, 0)).toMatchObject([
    ['BOOTSTRAP', { isAIClass: 1, lessonId }],
    ['UPDATE', { interactId: 1 }],
  ]);
  await shows(lecture, '#800080');
  // No recorded signal has this id, so the action fails with status 1 and does not throw.
  expect(await play('send', { interactId: 99 })).toMatchObject({ status: 1 });
  // Closing depends on what was sent last: the slides get a RESET, while the interaction further
  // down loses its view.
  expect(await play('close')).toEqual(done);
  expect(await hooks(COURSE, 0)).toEqual(['BOOTSTRAP', 'UPDATE', 'RESET']);
  expect(await play('send', { interactId: 2 })).toEqual(done);
  await shows(lecture, '#ff8000');
  expect(await play('close')).toEqual(done);
  expect(await viewOf(QUIZ)).toBeUndefined();
  // The handler has to be in place before the next action, because that action itself still
  // reports success and the failure arrives only here.
  await ask('onContainerError((failure) => (window.failure = failure))');
  expect(await play('send', { interactId: 3 })).toEqual(done);
  // `timeout` is false because the update failed outright, as the interaction had been closed
  // before.
  expect(await lecture.run('failure')).toMatchObject({ name: QUIZ, task: 'UPDATE', timeout: false });

  // The line with the version is not counted as a signal.
  expect(await ask('getAllSignals()')).toHaveLength(3);
  expect(await ask('getRoomContainers()')).toMatchObject([{ containerName: COURSE }, { containerName: QUIZ }]);
  // The package's `map.txt` becomes `config`, so `first` leads to `0.txt`, and `prefix` completes
  // its address.
  const first = 'then(({ prefix, config }) => fetch(prefix + config.first)).then((answer) => answer.text())';
  expect(await ask(`getVideoThumbnail().${first}`)).toBe('thumbnail');
  await lecture.connected();
  await lecture.leave();
});
