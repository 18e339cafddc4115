// The look of the recorded mixed room: its layout and its skin, which are downloaded with the video.
import { publish } from './services/packages';

const UI_CONFIG = 9;
const THEME_ROOM = 11;

/** Place and size, as fractions of the surrounding view. */
type Place = [x: number, y: number, width: number, height: number];

const view = (viewId: number, description: string, [x, y, width, height]: Place, more: object = {}) => ({
  ...{ viewId, description, layoutType: 0, x, y, width, height, corner: 0, priority: 0, children: [] },
  ...more,
});
const ground = (value: string) => ({ background: { type: 'color', value } });
const panel = { ...ground('#1b3d35'), corner: 8 };

const center = view(10009, 'center', [0.007, 0.018, 0.783, 0.974], {
  ...panel,
  children: [view(10002, 'course', [0, 0, 1, 1], panel)],
});
const side = view(10003, 'func', [0.798, 0.018, 0.195, 0.974], {
  children: [
    view(10007, 'teacherAvatar', [0, 0, 1, 0.25], panel),
    view(10020, 'chatConetnt', [0, 0.263, 1, 0.649], panel),
    view(10021, 'chatInput', [0, 0.924, 1, 0.076], panel),
  ],
});

/** The content of pc.json. */
export const roomLayout = {
  room: view(10001, 'room', [0, 0, 1, 1], {
    ...ground('#16302a'),
    ratio: '1080:700',
    children: [
      view(10010, 'header', [0, 0, 1, 0.07], ground('#0f2520')),
      view(10011, 'main', [0, 0.07, 1, 0.93], { children: [center, side] }),
    ],
  }),
};

/** The content of the skin's config.json. */
export const roomColours = {
  common: { globalBgColor: '#16302a', headerBgColor: '#12715b' },
  loadingView: { loadingViewRefreshBtnBgColor: '#17886e' },
};

export const sidePackages = {
  uiConfigData: await publish(UI_CONFIG, { 'pc.json': JSON.stringify(roomLayout) }),
  themeConfigData: await publish(THEME_ROOM, { 'config.json': JSON.stringify(roomColours) }),
};
