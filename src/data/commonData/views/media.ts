import { isObject } from '@/utils/kinds';
import type { ViewContext } from './context';

/** Records of the stream and the video whose fields are properties of their own as well. */
export function mediaViews({ store, data }: ViewContext) {
  return {
    /** Anything but a record changes nothing. */
    setStreamConf(conf: unknown): void {
      if (!isObject(conf)) return;
      data.setAppId(conf.appId);
      data.setToken(conf.token);
      data.setStreamRoomId(conf.streamRoomId);
      data.setStreamConf(conf);
    },

    /** Anything but a record changes nothing. */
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

    /** The address that the lesson's front-end knows serves when the lesson brings none. */
    getCocosUrl: (): unknown => store.getLocalData('cocosUrl') || store.getLocalData('cocosFeUrl'),
  };
}
