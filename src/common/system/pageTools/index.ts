export { closeMode, hideLayer, openMode, showLayer } from './eyeProtection';
export { decodePicture, getScreenShot, pictureOf, SaveImg } from './screenshot';
export type { ImageOptions, ScreenshotOptions } from './screenshot';
