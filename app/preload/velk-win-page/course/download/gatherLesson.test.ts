// @vitest-environment jsdom
import axios from 'axios';
import { expect, test } from 'vitest';
import { gatherLesson } from './gatherLesson';

const room = { playbackinfo: {}, enter: { initroom: {} }, pre: { init: {}, preloading: {} } };

function gather(isRhLesson: number, answers: Record<string, unknown>) {
  axios.defaults.adapter = async (config) => {
    const data = answers[config.url!.split('/').at(-1)!];
    return { data: { errNo: 0, data }, status: 200, statusText: 'OK', headers: {}, config };
  };
  const row = { lessonInfo: { lessonId: 5, isRhLesson }, videoInfo: { downloadVideoByte: 9 } };
  return gatherLesson({ courseId: '3', courseSize: 1 }, row as Parameters<typeof gatherLesson>[1]);
}

test.each([
  { enter: null },
  { enter: { initroom: null } },
  { pre: null },
  { pre: { ...room.pre, init: null } },
  { pre: { ...room.pre, preloading: null } },
])('with the answer %j a lesson that is only a video can be downloaded, and a mixed room cannot', async (answer) => {
  const expected = (integrateRoomCheck: number) => ({ lessonId: 5, integrateRoomCheck, fileSize: 9 });
  expect(await gather(2, { ...room, ...answer })).toMatchObject(expected(2));
  expect(await gather(1, room)).toMatchObject(expected(1));
  await expect(gather(1, { ...room, ...answer })).rejects.toThrow('no room');
});
