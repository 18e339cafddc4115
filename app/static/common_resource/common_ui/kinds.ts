// What shows each kind of overlay. A kind that is not here closes its view at once.
import { closeCommonUIDialogs, openCommonUIDialog, showCommonUIToast } from '@kit/classroom/notices/commonUI';
import type { Components, Notices } from './root/types';

/** Each is loaded when it is first asked for. `root/options.ts` tells what it gets. */
export const components: Components = {
  EnergyShow: () => import('./overlays/energy/EnergyShow.vue'),
  ResultFeedback: () => import('./overlays/result/ResultFeedback.vue'),
  HelpCenter: () => import('./overlays/help/HelpCenter.vue'),
  ScreenshotAnimation: () => import('./overlays/screenshot/ScreenshotAnimation.vue'),
  CameraUpload: () => import('./overlays/camera/CameraUpload.vue'),
  SinglePraise: () => import('./overlays/praise/SinglePraise.vue'),
  Knockblackboard: () => import('./overlays/effects/KnockBlackboard.vue'),
  BigSkill: () => import('./overlays/effects/BigSkill.vue'),
};

/** Dialogs and toasts stand outside the root, at the end of the page. */
export const notices: Notices = { openCommonUIDialog, closeCommonUIDialogs, showCommonUIToast };
