/*
 * Covers the questions that the lesson's data answers about the room, its switches and its users.
 * Tests store raw values, often of a wrong kind or with gaps, and then read them through the
 * views. The room tests list every predicate that holds for a type, so one that wrongly holds
 * fails as well.
 */
import { describe, expect, it } from 'vitest';
import { testLesson } from '@test/support/lesson';

describe('kind of room', () => {
  it.each([
    [undefined, []],
    [5, ['IS_MATH']],
    ['7', ['HALF_LIVE', 'IS_MATH']],
    ['8', ['HALF_LIVE']],
    [11, ['IS_LBP']],
  ])('by the current room, type %j', (roomType, expected) => {
    const { data } = testLesson();
    // Without a type no room is stored at all, and every predicate must cope with that.
    if (roomType) data.setCurrentRoom({ roomType });
    expect((['HALF_LIVE', 'IS_MATH', 'IS_LBP'] as const).filter((test) => data[test]())).toEqual(expected);
  });

  it.each([
    [undefined, []],
    ['1', ['IS_LIVE']],
    [2, ['IS_LBP_AND_REPLAY']],
    [3, ['IS_REPLAY', 'IS_LBP_AND_REPLAY']],
  ])('by the mixed room, type %j', (type, expected) => {
    const { data } = testLesson();
    data.setMixRoomType(type);
    const tests = ['IS_LIVE', 'IS_REPLAY', 'IS_LBP_AND_REPLAY'] as const;
    expect(tests.filter((test) => data[test]())).toEqual(expected);
  });
});

it('finds switches by name', () => {
  const { data } = testLesson();
  expect([data.getSwitchConfig(), data.getSwitchConfig('a'), data.isTeamTwo()]).toEqual([[], undefined, false]);
  // The null entry must be skipped by the search for a name, not make it throw.
  const list = [null, { name: 'a', status: 0 }, { name: 'Groupv2pk', status: 1 }];
  data.setInitSwitchConfig(list);
  expect([data.getInitSwitchConfig(), data.getSwitchConfig('a'), data.isTeamTwo()]).toEqual([list, list[1], true]);
});

it('takes an id as a number and the same id as a text for different ids when it looks for the pupil', () => {
  const { data } = testLesson();
  data.setUserlist([{ name: 'nobody' }, { studentUid: '5' }]);
  // No uid is set yet. The user without a studentUid must not match merely because both are
  // undefined.
  expect(data.getMyData()).toBeUndefined();
  data.setUid(5);
  expect(data.getMyData()).toBeUndefined();
  data.setUserlist([{ studentUid: '5' }, { studentUid: 5, name: 'me' }]);
  expect(data.getMyData()).toEqual({ studentUid: 5, name: 'me' });
});

it('applies a change of state to the records that exist', () => {
  const { data } = testLesson();
  // Changes to users go by position, not by id. The null leaves the second user as it is, and the
  // third change is dropped because only two users are stored.
  const change = { livingScenes: null, status: 2, userList: [{ on: 1 }, null, { on: 3 }] };
  data.updateInitDataStatus(undefined);
  data.updateInitDataStatus(change);
  expect([data.getInitData(), data.getCurrentRoom(), data.getUserList()]).toEqual([undefined, undefined, []]);

  data.setInitData({ lcsConfig: [], livingScenes: 1 });
  data.setCurrentRoom({ roomType: 5 });
  data.setUserlist([
    { studentUid: 1, on: 0 },
    { studentUid: 2, on: 0 },
  ]);
  data.updateInitDataStatus(change);
  // The null is applied, since the presence of the field counts and not its value.
  expect(data.getInitData()).toEqual({ lcsConfig: [], livingScenes: null });
  expect(data.getCurrentRoom()).toEqual({ roomType: 5, lessonStatus: 2 });
  expect(data.getUserList()).toEqual([
    { studentUid: 1, on: 1 },
    { studentUid: 2, on: 0 },
  ]);
});
