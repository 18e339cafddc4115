/*
 * Follows a lesson from its stages and lecture steps to the move into another room and the way
 * out. Many of these requests answer with nothing, so a log line, the store or the list of windows
 * shows that they worked.
 */
import { expect } from 'vitest';
import { homeWindow } from '@test/support/home';
import { type Around, raw, having, nothing, ok, quiet, type Rows } from './rows';

/**
 * Accepts either state, since only the type of the field matters here.
 */
const aFlag: unknown = expect.any(Boolean);

/** The last requests change or end the room, so their order matters. */
export const flowRows = {
  EV2IsGoClassRoom: { send: { courseId: 8 }, gets: nothing, wrong: 'same', logs: /EV2IsGoClassRoom.*courseId/ },
  PCStageSwitch: { send: { stage: 'QUIZ' }, gets: nothing, wrong: 'refused', logs: /PCStageSwitch.*QUIZ/ },
  TriggerPCEvent: { send: { eventName: 'unheard of' }, gets: quiet({ data: '' }), wrong: 'refused' },
  EV2RealTimeClient: { send: { type: 'stop' }, gets: raw(true), wrong: 'same' },
  EV2RegisterContainerConfig: {
    send: { a: 1 },
    gets: nothing,
    wrong: 'same',
    // The store keeps the argument as JSON text, not as an object, so the comparison is with a
    // string.
    shows: async ({ client }) => expect(await client.do('store', { get: 'feContainerConfig' })).toBe('{"a":1}'),
  },
  hookFinished: { send: { hookName: 'LOAD' }, gets: nothing, wrong: 'same' },
  recoverFinished: { gets: nothing, wrong: 'same' },
  LectureBootstrap: { send: { courseConfig: {} }, gets: ok(), wrong: 'same', logs: 'LECTURE => ' },
  LectureStart: { send: {}, gets: ok(), wrong: 'same', logs: 'LECTURE => START' },
  LectureSwitch: { gets: nothing, wrong: 'same' },
  LectureRestart: { gets: nothing, wrong: 'same' },
  LectureClose: { gets: ok(), wrong: 'same' },

  EV2Max: { gets: ok({ data: having({ isFullScreen: aFlag }) }), wrong: 'same' },
  EV2Mini: { gets: ok(), wrong: 'same' },
  EV2GoClassRoom: {
    // The argument is a list with one JSON string in it. The "?other" in the address is how the
    // new room is recognised below.
    send: ({ school }: Around) => [JSON.stringify({ enter: school.url('course', '/room?other'), switchRoom: true })],
    gets: nothing,
    wrong: 'refused',
    async shows(around) {
      const { client } = around;
      // The address alone is not enough: the title has to be there too, so the page has loaded at
      // least that far.
      const next = await client.waitFor(
        async () => (await client.windows()).find(({ url, title }) => url.includes('?other') && title === 'Room'),
        60_000,
      );
      // Changes the shared object in place, so that EV2ExitClassRoom, which follows, has the page
      // of the new room.
      around.page = next.pageId;
    },
  },
  EV2ExitClassRoom: { gets: nothing, wrong: 'none', shows: ({ client }) => homeWindow(client) },
} satisfies Rows;
