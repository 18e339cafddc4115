/*
 * Checks that writing a stream or a video record also fills the single properties taken from its
 * fields, and that values other than records change nothing.
 */
import { expect, it } from 'vitest';
import { testLesson } from '@test/support/lesson';

it('spreads a stream and a video over their properties', () => {
  const { data } = testLesson();
  const stream = { appId: 'a', token: 't', streamRoomId: 9, streamId: 's', streamType: 1 };
  data.streamConf = stream;
  data.setStreamConf(undefined);
  expect([data.getStreamConf(), data.getAppId(), data.getToken(), data.getStreamRoomId()]).toEqual([
    stream,
    'a',
    't',
    9,
  ]);

  const video = { currentVideoProgress: 3, maxVideoProgress: 8, isFinishBox: 1 };
  // The video below has no isFinishLesson, so storing it must overwrite this 1 with undefined.
  data.setIsFinishLesson(1);
  data.setMixRoomVideoInfo(video);
  data.setMixRoomVideoInfo('text');
  expect(data.getMixRoomVideoInfo()).toEqual(video);
  expect([
    data.getCurrentPlaybackProgress(),
    data.getMaxPlaybackProgress(),
    data.getIsFinishLesson(),
    data.getIsFinishBox(),
  ]).toEqual([3, 8, undefined, 1]);
});
