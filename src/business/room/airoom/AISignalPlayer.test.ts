import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { sourceManager } from '@/business/download/source-manager';
import { appState } from '@/data/appState';
import { host } from '@/shell';
import { ContainerRoom, packageFolder, settle } from '@test/support/containers';
import { roomContainerManager, RoomContainerSetup } from '../roomContainerSetup/RoomContainerSetup';
import { AIRoomLecture } from './AIRoomLecture';
import { AISignalPlayer } from './AISignalPlayer';

vi.mock('@/common/application/windows/pageScripts', () => ({ pageScripts: () => ({}) }));

beforeAll(() => appState._bootstrap());

/** Interactions by the numbers of their signals. The last one belongs to no container. */
const [SLIDE, QUIZ, ENDLESS, ORPHAN] = [1, 3, 6, 9];
const containers = { 85: { [SLIDE]: 1, 2: 2 }, 106: { [QUIZ]: 3, 4: 4 }, 113: { [ENDLESS]: 3 } };

function open() {
  const room = new ContainerRoom();
  const list = Object.entries(containers).map(([type, signals]) => ({
    path: packageFolder(signals),
    sourceType: Number(type),
    sourceTypeName: '',
    containerName: sourceManager.queryContainerNameByType(Number(type)),
    resourcePath: '',
  }));
  const setup = new RoomContainerSetup(room.facade, { ...sourceManager, getNowRuntimeContainerConf: () => list });
  const path = packageFolder({});
  const lines = [SLIDE, QUIZ, ENDLESS, ORPHAN].map((sig_no) => ({
    signal_data: { sig_no, data: { interactId: sig_no } },
  }));
  writeFileSync(
    join(path, 'merge_signal.txt'),
    [{ version: 3 }, ...lines].map((one) => JSON.stringify(one)).join('\n'),
  );
  writeFileSync(join(path, 'map.txt'), '{"step":5}');
  host.session.serveFolder(path, 'thumbnails');
  const config = { isAI: true, sourceConfig: { 10: { path }, 13: { path } } };
  const player = new AISignalPlayer(setup, room.facade);
  player._bootstrap(config, room.window);
  onTestFinished(() => setup._stop());

  const setUp = () => (setup._bootstrap({ config, mainWindow: room.window }), settle(500));
  const play = (action: string, data = {}) => (
    room.ask('room', 'AISignalPlayerPlayAction', { action, data }),
    settle()
  );
  const answers = () => (room.sent('room', 'AISignalPlayerReturnData') as { data: unknown }[]).map(({ data }) => data);
  return { room, player, config, setUp, play, answers };
}

const done = { status: 0, data: {} };
const failed = { status: 1, errmsg: expect.stringMatching(/./) as string };

test('a send waits for the containers and is answered after the update; its close is a reset', async () => {
  const { room, setUp, play, answers } = open();
  room.silent.add('UPDATE');
  await play('send', { interactId: SLIDE, extData: { score: 3 } });
  await setUp();
  const update = { isAIClass: 1, data: { interactId: SLIDE, score: 3 } };
  expect(room.calls).toMatchObject([{ call: 'BOOTSTRAP' }, { call: 'UPDATE', value: update }]);
  expect(answers()).toEqual([]);
  room.answer(room.page('courseContainer'), 'UPDATE');
  await settle();
  await play('close');
  expect([room.told().at(-1), answers()]).toEqual(['RESET', [done, done]]);
});

test('actions that wait at once are answered each by itself', async () => {
  const { room, setUp } = open();
  await setUp();
  room.silent.add('UPDATE');
  for (const key of [1, 2]) {
    room.ask('room', 'AISignalPlayerPlayAction', { action: 'send', data: { interactId: SLIDE }, key });
  }
  await settle();
  const keys = () => (room.sent('room', 'AISignalPlayerReturnData') as { key: number }[]).map(({ key }) => key);
  room.answer(room.page('courseContainer'), 'UPDATE');
  await settle();
  expect(keys()).toEqual([1]);
  room.answer(room.page('courseContainer'), 'UPDATE');
  await settle();
  expect(keys()).toEqual([1, 2]);
});

test('a start is answered before its page has loaded, and its close takes the view away', async () => {
  const { room, setUp, play, answers } = open();
  await setUp();
  room.silent.add('LOAD');
  await play('send', { interactId: QUIZ, retry: true });
  expect(answers()).toEqual([done]);
  room.answer(room.page('shultContainer'), 'LOAD');
  await play('close');
  expect(answers()).toEqual([done, done]);
  expect(await room.views()).not.toContain('shultContainer');
});

test.each<[string, [string, number?][], object[]]>([
  ['an unknown interaction', [['send', 77]], [failed]],
  ['a signal that no container takes', [['send', ORPHAN]], [failed]],
  ['a close before any send', [['close']], [failed]],
  ['a close that the container has not', [['send', ENDLESS], ['close']], [done, failed]],
  ['a close that is not answered', [['send', QUIZ], ['close']], [done, failed]],
])('the page is answered for %s', async (_, actions, expected) => {
  const { room, setUp, play, answers } = open();
  await setUp();
  room.silent.add('DESTROY');
  for (const [action, interactId] of actions) await play(action, { interactId });
  await settle(15_000);
  expect(answers()).toEqual(expected);
});

test('a failed update is told before it is answered; a failed load only when it is not the course', async () => {
  const { room, player, setUp, play, answers } = open();
  await setUp();
  room.silent.add('UPDATE');
  await play('send', { interactId: SLIDE });
  await settle(15_000);
  for (const sourceType of [85, 106]) {
    player._handleErrorSignalHandle({ sourceType, task: 'LOAD', name: '', message: '', timeout: true });
  }
  expect(answers()).toMatchObject([{ task: 'UPDATE', sourceType: 85 }, done, { task: 'LOAD', sourceType: 106 }]);
});

test('thumbnails and sends are those of the present room', async () => {
  const { room, player, setUp, play, answers } = open();
  await setUp();
  room.ask('room', 'AISignalPlayerGetVideoThumbnail', {});
  await play('send', { interactId: SLIDE });
  player._stop();
  player._bootstrap({}, room.window);
  room.ask('room', 'AISignalPlayerGetVideoThumbnail', {});
  room.ask('room', 'AISignalPlayerGetSignalList', {});
  await play('close');
  const thumbnails = { prefix: 'https://client.invalid/thumbnails/', config: { step: 5 } };
  expect(answers()).toEqual([thumbnails, done, {}, [], failed]);
});

test.each([
  [499, 0],
  [500, 1],
])('a lecture that is closed after %d ms sets its containers up %d times', async (ms, times) => {
  const { window } = new ContainerRoom();
  const setUp = vi.spyOn(roomContainerManager, '_bootstrap').mockClear();
  const lecture = new AIRoomLecture();
  await lecture._bootstrap({ liveRoomId: 1 }, window);
  await settle(ms);
  await lecture._close();
  await settle(1000);
  expect(setUp).toHaveBeenCalledTimes(times);
});
