// @vitest-environment jsdom
import axios from 'axios';
import { expect, test } from 'vitest';
import { gatherLesson } from './gatherLesson';

test.each([null, {}, { initroom: null, init: null, preloading: null }])(
  'a lesson that is only a video can be downloaded although the services know no room of it: %j',
  async (data) => {
    axios.defaults.adapter = async (config) => ({
      ...{ data: { errNo: 0, data }, status: 200, statusText: 'OK', headers: {}, config },
    });
    const row = { lessonInfo: { lessonId: 5, isRhLesson: 2 }, videoInfo: { downloadVideoByte: 9 } };
    const lesson = await gatherLesson({ courseId: '3', courseSize: 1 }, row as Parameters<typeof gatherLesson>[1]);
    expect(lesson).toMatchObject({ lessonId: 5, integrateRoomCheck: 2, fileSize: 9 });
  },
);
