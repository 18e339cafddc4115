export { LocalLoadManager } from './LocalLoadManager';
export { DEST, PreloadHelper } from './PreloadHelper';
