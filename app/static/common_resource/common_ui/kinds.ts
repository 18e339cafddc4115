// The component or function that shows each kind of overlay. For an unknown kind the view is closed at once.
import { closeCommonUIDialogs, openCommonUIDialog, showCommonUIToast } from '@kit/classroom/notices/commonUI';
import type { Components, Notices } from './root/types';

/** Each component is loaded when it is first needed. `root/options.ts` has its properties. */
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

/** Dialogs and toasts are added at the end of the page, outside the root component. */
export const notices: Notices = { openCommonUIDialog, closeCommonUIDialogs, showCommonUIToast };
