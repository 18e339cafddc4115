import { isObject } from '@/utils/kinds';
import type { ViewContext } from './context';

/** The records of the stream and the video. Some of their fields are also stored as properties of their own. */
export function mediaViews({ store, data }: ViewContext) {
  return {
    /** Ignores everything but a record. */
    setStreamConf(conf: unknown): void {
      if (!isObject(conf)) return;
      data.setAppId(conf.appId);
      data.setToken(conf.token);
      data.setStreamRoomId(conf.streamRoomId);
      data.setStreamConf(conf);
    },

    /** Ignores everything but a record. */
    setMixRoomVideoInfo(info: unknown): void {
      if (!isObject(info)) return;
      store.setLocalData('mixRoomVideoInfo', info);
      data.setCurrentPlaybackProgress(info.currentVideoProgress);
      data.setMaxPlaybackProgress(info.maxVideoProgress);
      data.setIsFinishLesson(info.isFinishLesson);
      data.setIsFinishBox(info.isFinishBox);
    },
    getMixRoomVideoInfo: (): unknown => store.getLocalData('mixRoomVideoInfo'),

    setMixRoomStepType: (type: unknown): void => store.setLocalData('mixRoomStepType', type),
    getMixRoomStepType: (): unknown => store.getLocalData('mixRoomStepType'),

    /** Returns the lesson's own address, or that of the lesson's front-end if there is none. */
    getCocosUrl: (): unknown => store.getLocalData('cocosUrl') || store.getLocalData('cocosFeUrl'),
  };
}
