/*
 * Covers the record of handled signal ids, the connection settings and the look-up of a message
 * version, each on a lesson of its own.
 */
import { expect, it, vi } from 'vitest';
import { testLesson } from '@test/support/lesson';

it('keeps the ids of handled signals by key', () => {
  const { data } = testLesson();
  expect(data.getOperatedSignIds('k')).toBe('');
  data.setOperatedSignIds('k', [11, 12]);
  // Empty ids go to the entry "0", so "k" keeps 11 and 12.
  data.setOperatedSignIds('k', '');
  data.operatedSignIds = { key: 'l', ids: '7,8' };
  expect(data.operatedSignIds).toEqual({ k: [11, 12], l: '7,8', 0: '' });
  // "toString" is inherited by every object and must not be found. A missing key reads the entry
  // "0".
  expect(['k', 'l', 'toString', undefined].map((key) => data.getOperatedSignIds(key))).toEqual([
    '11,12',
    '7,8',
    '',
    '',
  ]);
  data.setOperatedSignIds(0, '9');
  expect(data.getOperatedSignIds()).toBe('9');
});

it('returns the settings of the web socket for every protocol', () => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  const { data } = testLesson();
  expect(data.getScSData()).toEqual(data.getScSData('nsock'));
  data.scsData = { protoVersion: 2 };
  expect([data.getScSData().protoVersion, data.getScSData('nsock').protoVersion]).toEqual([2, 1]);
});

it('finds the message version of the pupil in the room', () => {
  const { data, storage } = testLesson();
  data.setUid(5);
  data.setLiveRoomId(1001);
  expect(data.getMsgVerId()).toBeUndefined();
  // The key ends in the uid 5 followed directly by the room id 1001, with no separator.
  storage.set('liveMsgWin_tovrel_51001', 42);
  expect(data.getMsgVerId()).toBe(42);
});
