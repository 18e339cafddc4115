// The demo school's lesson in its three kinds, used as by a pupil, only faster.
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { coursewareOf } from '@school/class/courseware';
import { lessons } from '@school/class/lesson';
import { type PackageRecord, packagePath } from '@school/services/packages';
import { batchRecords } from '@school/services/records';
import { logsOf, schoolOfFile } from '@test/support/home';
import { Person } from '@test/support/person';
import { patience, Pupil, type RoomQuery } from '../room/classes';
import { HeldOverlay, holdOverlays } from '../room/heldOverlays';

vi.setConfig({ testTimeout: 180_000 });

const school = await schoolOfFile();
let pupil: Pupil;

beforeAll(async () => {
  pupil = await Pupil.start(school);
});

// Leaves the class if a test has failed there, so that the next test can begin.
afterEach(async () => {
  for (const room of await pupil.rooms()) await pupil.leave(room);
  await pupil.atHome();
});

const views = async () => (await pupil.rooms())[0].views;
const viewAt = (part: string) => views().then((all) => all.find(({ url }) => url.includes(part)));

/** Waits until the view whose address contains `part` has its place in the window. */
async function looksAt(part: string): Promise<Person> {
  const placed = () => viewAt(part).then((view) => view && view.bounds.width > 1 && view);
  const { pageId } = (await pupil.client.waitFor(placed, patience)) as { pageId: number };
  return new Person(pupil.client, pageId, patience);
}

async function enter(query: RoomQuery): Promise<Person> {
  await pupil.enter({ enter: pupil.roomUrl({ pace: 100, ...query }, '/classroom/class/') });
  await pupil.inRoom(query.lessonId);
  const room = await looksAt('/mix-room-live/room');
  await holdOverlays(pupil.client, (await viewAt('/mix-room-live/room'))!.pageId);
  return room;
}

async function leave(room: Person): Promise<void> {
  await room.clicks('离开教室');
  await pupil.atHome();
}

// This test is the first one, because no package may be on the disk yet.
test('the pupil is told if the package of a question is broken, and the lesson goes on', async () => {
  const broken = (await coursewareOf('ai')).resourcePackageList[1] as PackageRecord;
  onTestFinished(school.answer(packagePath(broken), { body: 'no zip' }));
  const room = await enter({ lessonId: lessons.ai, ai: 1, isTeacher: 1 });
  await looksAt('/85_');
  await room.sees('有一部分课件没有打开');
  await room.sees('已下课');
  await leave(room);
});

test('an outage while the course-ware comes for the first time costs no lesson', async () => {
  // Only this kind of lesson has this signal file, so it is not on the disk yet.
  const signalFile = (await coursewareOf('recorded')).softwarePackageList.at(-1) as PackageRecord;
  const repairSchool = school.answer('/api/class/enter', { status: 503 });
  const repairPackage = school.answer(packagePath(signalFile), { status: 503 });
  const room = await enter({ lessonId: lessons.recorded });
  await room.sees('连不上学校，请检查网络。 稍后会自动重试。');
  repairSchool();
  await room.sees('课件没有下载成功');
  repairPackage();
  await (await looksAt('/81_')).sees('分子和分母');
  await leave(room);
});

/** Waits for the overlay whose view has this name. */
async function overlay(name: string): Promise<HeldOverlay> {
  const shown = async () => {
    for (const { pageId, url } of await views()) {
      const asked = url.includes('common-ui') && (await pupil.client.run(pageId, 'ZI2Dodeve.__browserViewName__'));
      if (String(asked).includes(name)) return pageId;
    }
  };
  return HeldOverlay.at(pupil.client, await pupil.client.waitFor(shown, patience));
}

async function readsResult(words: string): Promise<void> {
  const result = await overlay('resultFeedback');
  await result.sees(words);
  await result.clicks('关闭');
}

test('in the live lesson the pupil answers, is praised, hands in a photo and finds help', async () => {
  let room = await enter({ lessonId: lessons.live });
  await (await looksAt('/110_')).sees('四分之三');
  await room.sees('先读分母，再读分子');
  // A pupil who leaves and comes back gets the current state of the class, and the chat so far.
  await leave(room);
  room = await enter({ lessonId: lessons.live });
  await room.sees('先读分母，再读分子');
  await room.sees('现在轮到你了');
  const slides = await looksAt('/81_');
  await slides.sees('分子和分母');
  const repairLine = school.answer({ method: 'HEAD', path: '/classroom/mix-room-live/room' }, { drop: true });
  await room.sees('网络断开了');
  repairLine();

  await (await looksAt('/110_')).clicks({ role: 'button', name: 'B' });
  await readsResult('答对啦');
  const praise = await overlay('singlePraise');
  await praise.sees('刚才认真思考，真棒！');
  // By now, the teacher has asked for the photo, and that overlay lies below those that were open before.
  await praise.ring(6000);
  const board = await overlay('EnergyShow');
  await board.sees('星星队');

  const camera = await overlay('cameraUpload');
  await camera.ring(1000);
  await camera.clicks('拍照');
  await camera.clicks('提交');
  await school.waitFor('/api/class/photo', patience);
  await board.sees('本轮结果');
  await room.sees('已下课');
  await slides.sees('今天学会了');
  // The school is told how the signals went: from the connection, through the router, into a container.
  const told = batchRecords(school.requests, 'plq_sign').filter(({ ld }) => ld === String(lessons.live));
  expect(told.map(({ ro }) => ro)).toEqual(expect.arrayContaining(['7', '2', '8', '9']));

  await room.clicks('帮助');
  const help = await overlay('helpCenter');
  // The overlay covers the window, even if an earlier class has used the same window.
  const covered = (await views()).filter(({ url }) => url.includes('common-ui')).map(({ bounds }) => bounds);
  expect(covered).toContainEqual((await viewAt('/mix-room-live/room'))?.bounds);
  await help.clicks('刷新');
  // The toast must have gone, because before that, a click could reach the window behind the page.
  const comesAndGoes = /"刷新中"[^]*ui create TOAST_(\d+)[^]*ui destroy TOAST_\1\b/;
  await pupil.client.waitFor(() => comesAndGoes.test(logsOf(pupil.client)));
  await leave(room);
});

test.each([
  ['recorded', '/81_', {}, '再想一想，答案是 B'],
  ['ai', '/85_', { ai: 1, isTeacher: 1 }, '正确答案是:B'],
] as const)('the %s lesson turns its pages, asks its question and ends', async (kind, slidePlayer, more, result) => {
  const room = await enter({ lessonId: lessons[kind], ...more });
  await (await looksAt('/110_')).sees('四分之三');
  await room.sees('先读分母，再读分子');
  const slides = await looksAt(slidePlayer);
  await slides.sees('分子和分母');
  const question = await looksAt('/110_');
  await question.clicks({ role: 'button', name: 'A' });
  await readsResult(result);

  await room.sees('已下课');
  await room.sees('老师再见');
  await slides.sees('今天学会了');
  await expect.poll(() => viewAt('/110_'), { timeout: patience }).toBeUndefined();
  await leave(room);
});

test('the pupil is told if the school does not know the lesson, and can leave', async () => {
  const room = await enter({ lessonId: 404 });
  await room.sees('没有这节课。');
  // The school refuses the lesson at once, so this click comes as soon as the window.
  await room.clicksAtOnce('离开教室');
  await pupil.atHome();
});

test('the pupil can leave a class whose page does not load', async () => {
  onTestFinished(school.answer('/classroom/mix-room-live/room', { drop: true }));
  await new Person(pupil.client, pupil.home.pageId).clicks('直播课');
  const { pageId } = await pupil.inRoom(lessons.live);
  await school.waitFor('/classroom/mix-room-live/room', patience);
  await leave(new Person(pupil.client, pageId));
});
