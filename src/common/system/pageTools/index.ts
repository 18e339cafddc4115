export { closeMode, openMode } from './eyeProtection';
export { getScreenShot, SaveImg } from './screenshot';
export type { ImageOptions, ScreenshotOptions } from './screenshot';
