import { defaultUiConfig } from '@kit/classroom/commonData/defaults';
import { ViewId } from '@kit/classroom/enums';

/** Sizes are fractions of the parent if `layoutType` is 0, otherwise pixels. Places are always fractions. */
export interface ViewNode {
  viewId: number;
  layoutType?: number;
  x?: number;
  y?: number;
  width?: number;
  height?: number;
  corner?: number | string;
  background?: { type: string; value: string };
  children?: ViewNode[];
}

export interface UiConfig {
  room: ViewNode;
}

/** A stored lesson, with all fields on one level. */
export interface LessonRecord {
  id: number | string;
  uid: number | string;
  lessonId: number | string;
  courseId: number | string;
  liveRoomId: number | string;
  appId?: number | string;
  lessonName?: string;
  /** What was watched before the room was opened: the share in percent, and the second at which the pupil stopped. */
  playProgress?: number;
  playPosition?: number;
  /** The path of the encoded playlist. */
  path?: string;
  realPath?: string;
  /** An object, or its JSON text. */
  scissorInfo?: unknown;
  /** Both fields are JSON text. */
  courseware?: { interactConf?: string; styleConf?: string };
  WinStuKrtc2NewPlayer: unknown;
  themeConfig?: { path?: string };
  uiConfig?: Partial<UiConfig>;
}

export const defaultLessonRecord = {
  ...{ id: 0, uid: 0, lessonId: 0, courseId: 0, liveRoomId: 0, appId: 0 },
  ...{ lessonName: '', realPath: '', path: '' },
  scissorInfo: {},
  courseware: {},
  styleConf: { speed_switch: { show_switch: 0 } },
  WinStuKrtc2NewPlayer: false,
  themeConfig: { path: '' },
  uiConfig: defaultUiConfig({ y: 0.018, chatId: ViewId.chatContent, chatName: 'chatConetnt' }),
};
