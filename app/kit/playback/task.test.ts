import { expect, test } from 'vitest';
import { lectureDownloadTask } from './task';

const MB = 2 ** 20;
const video = (liveRoomId: number, liveStage: number, m3u8Byte = MB) => ({
  ...{ liveRoomId, liveStage, m3u8Byte, lessonVideo: `https://school/${liveRoomId}.m3u8` },
});
const own = video(5, 1, 10 * MB + 1);

test.each([
  ['one video', {}, [own], { type: 1, files: [], liveRoomId: 5, fileSize: 10 * MB + 1, VideoSize: 11 }],
  ['a mixed room', { integrateRoomCheck: 1 }, [own], { type: 1, files: [{ id: 17 }], liveRoomId: null, VideoSize: 11 }],
  ['another kind of room', { integrateRoomCheck: 2 }, [own], { type: 2, files: [], liveRoomId: 5 }],
  [
    'three rooms',
    { isThree: 1 },
    [video(6, 2), own, video(7, 3)],
    {
      ...{ type: 2, liveRoomId: null, fileSize: 10 * MB + 1, VideoSize: 13, isThree: 1 },
      ...{
        files: [{ id: 18 }, { id: 17 }, { id: 19 }],
        currentDownloadFile: { id: 17, type: 1, url: own.lessonVideo },
      },
    },
  ],
])('the task of a lesson with %s', (_, fields, videos, { type, ...extInfo }) => {
  const lesson = { id: '1', lessonId: 12, lessonName: '分数', ...fields };
  expect(lectureDownloadTask(lesson, videos, 7)).toMatchObject({
    ...{ type, id: '1', url: own.lessonVideo },
    extInfo: { uid: 7, lessonId: 12, lessonID: 12, title: '分数', channel: 1, valueDate: 2555942400000, ...extInfo },
  });
});

test('without the room of the class itself there is no address', () => {
  expect(lectureDownloadTask({ id: '1' }, [video(6, 2), video(7, 3)], 7).url).toBe('');
});
