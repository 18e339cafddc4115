export { closeMode, hideLayer, openMode, showLayer } from './eyeProtection';
export { getScreenShot, SaveImg } from './screenshot';
export type { ImageOptions, ScreenshotOptions } from './screenshot';
