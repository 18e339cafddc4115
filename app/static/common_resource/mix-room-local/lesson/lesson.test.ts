// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import { screenshotFolder } from '../header/tools';
import { sizeInFullScreen, sizeInRoom } from '../layout/courseSize';
import { getItemConfig } from '../layout/RoomUiConfig';
import { createCommonData } from './CommonData';
import type { ViewNode } from './defaults';

vi.hoisted(() => vi.spyOn(console, 'log').mockImplementation(() => {}));
beforeEach(() => {
  for (const level of ['log', 'info', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {});
});

const stored = (mixRoomPlayBackData: unknown, more = {}) => ({
  id: '9',
  path: '/a.m3u8',
  extInfo: { uid: 7, liveRoomId: '123', mixRoomPlayBackData, ...more },
});

test.for([undefined, { id: '9' }, stored(undefined)])('the record %j is a lesson of defaults', (record) => {
  const data = createCommonData(record);
  expect([data.getId(), data.getUid(), data.getPath(), data.isSitRoom43()]).toEqual([0, 0, '', false]);
  expect(data.getStyleConfValue('speed_switch')).toEqual({});
  expect(getItemConfig(10020, data.getUiConfig().room)).toMatchObject({ display: 'block', 'border-radius': '8px' });
});

const areas = (...viewIds: number[]) => ({ viewId: 10001, children: viewIds.map((viewId) => ({ viewId })) });

test.for([
  [areas(10010, 10011, 10009, 10002), 'none'],
  // Without its header the room could not be left.
  [areas(10011, 10009, 10002), 'block'],
  [areas(10010, 10011, 10009), 'block'],
  ['damaged', 'block'],
] as const)('beside the areas %j the side column is a %s', ([room, display]) => {
  const data = createCommonData(stored({}, { uiConfig: { room } }));
  expect(getItemConfig(10003, data.getUiConfig().room)).toMatchObject({ display });
});

test('a record is flattened, and one without a layout has the default', () => {
  const data = createCommonData(stored({ appId: 'app', uid: 1 }, { uiConfig: {} }));
  expect([data.getId(), data.getUid(), data.getLiveRoomId(), data.getAppId()]).toEqual(['9', 7, 123, 'app']);
  expect(data.getUiConfig().room.viewId).toBe(10001);
});

const interactConf = (teachType: unknown, cwRatio: string) =>
  JSON.stringify({ teach_type: { value: teachType }, courseware_ratio: { value: JSON.stringify({ cwRatio }) } });

test.for([
  [{ interactConf: interactConf('{"teachType":2}', '16:9') }, [true, false], {}],
  [{ interactConf: interactConf('{"teachType":2}', '4:3'), styleConf: 'null' }, [false, true], {}],
  [{ interactConf: interactConf('{"teachType":1}', '16:9') }, [false, false], {}],
  [{ interactConf: interactConf({ teachType: 2 }, '16:9') }, [false, false], {}],
  [{ styleConf: '{"speed_switch":{"show_switch":1}}' }, [false, false], { show_switch: 1 }],
  // Some services write numbers as text.
  [{ interactConf: interactConf('{"teachType":"2"}', '4:3') }, [false, true], {}],
  [{ interactConf: interactConf('{"teachType":2}', '4:3'), styleConf: '{' }, [false, false], { show_switch: 0 }],
  [undefined, [false, false], { show_switch: 0 }],
])('the course-ware %j has the ratios %j and the speed switch %j', ([courseware, ratios, speed]) => {
  const data = createCommonData(stored({ courseware }));
  expect([data.isSitRoom169(), data.isSitRoom43()]).toEqual(ratios);
  expect(data.getStyleConfValue('speed_switch')).toEqual(speed);
});

test.for([
  ['{"lecture_rect":"1,2"}', { lecture_rect: '1,2' }],
  [{ lecture_rect: '1,2' }, { lecture_rect: '1,2' }],
  ['', {}],
  ['{', undefined],
])('the scissors %j are %j', ([scissorInfo, read]) => {
  expect(createCommonData(stored({ scissorInfo })).getScissorInfo()).toEqual(read);
});

test.for([
  [[], { display: 'none', width: '0px' }],
  [[{ viewId: 5, layoutType: 0, width: 0.5, x: 0, y: 0.25 }], { width: '50%', left: '0px', top: '25%' }],
  [[{ viewId: 5, layoutType: 1, width: 300, corner: '1em' }], { width: '300px', 'border-radius': '1em' }],
  [[{ viewId: 5, background: { type: 'image', value: 'url(a)' } }], { 'background-image': 'url(a)' }],
  [
    [
      { viewId: 5, x: 0.5, corner: 2, children: [{ viewId: 5, y: 0.5 }] },
      { viewId: 6, children: [{ viewId: 5, corner: 8 }] },
    ],
    { left: '50%', top: '0px', 'border-radius': '8px' },
  ],
  [[null, { viewId: 6, children: 'damaged' }], { display: 'none' }],
])('among the views %j the area has the style %j', ([children, style]) => {
  expect(getItemConfig(5, { viewId: 10001, children } as ViewNode)).toMatchObject(style);
});

test('wide course-ware keeps its ratio', () => {
  expect(sizeInRoom(1250, 1.5)).toEqual({ width: 809, height: 455 });
  expect(sizeInFullScreen(900, 49.2)).toEqual({ width: 1511, height: 850 });
});

test.for([
  ['/my-notes', '分数', '/my-notes/分数\\'],
  ['C:\\notes\\', '1/2', 'C:\\notes/12\\'],
  ['/notes/', '../..', '/notes/'],
  ['/notes', '课'.repeat(90), `/notes/${'课'.repeat(60)}\\`],
])('below %s the screenshots of %s go to %s', ([root, name, folder]) => {
  expect(screenshotFolder(root, name)).toBe(folder);
});
