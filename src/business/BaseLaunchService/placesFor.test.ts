/*
 * Follows three pupils who take turns on one computer through a single chain of `placesFor` calls.
 * Each call relies on the owner and the entries that the calls before it stored in `localData`, so
 * their order matters.
 */
import { expect, test } from 'vitest';
import { homeStorage } from './homeStorage';
import { placesFor } from './placesFor';

test('what an earlier client has left belongs to the first pupil, and each pupil finds the own places again', () => {
  const storage = (watched: string | null, rooms: string | null) => [
    { key: 'vod_player_record_list', val: watched },
    { key: 'last_live_room_id_list', val: rooms },
  ];
  const given = (watched: string) => [{ key: 'vod_player_record_list', val: watched }];
  expect(placesFor('1', given('of an earlier client'))).toEqual([]);
  expect(placesFor('1', given('first'))).toEqual([]);
  expect(placesFor('2', [...given('first'), { key: 'last_live_room_id_list', val: 'room' }])).toEqual(
    storage(null, null),
  );
  expect(homeStorage.kept()).toEqual(storage(null, null));
  // Pupil 2 leaves 'second' behind here and gets it back at the end, with null for the room that
  // was never kept.
  expect(placesFor('3', given('second'))).toEqual(storage(null, null));
  expect(placesFor('1', [])).toEqual(storage('first', 'room'));
  // After a sudden end, the page gets these from the client.
  expect(homeStorage.kept()).toEqual(storage('first', 'room'));
  expect(placesFor('2', given('first'))).toEqual(storage('second', null));
});
