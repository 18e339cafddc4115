// What pages in views expect of the other hosts for which they were written. The view named "room" does the work.
export { hackH5PluginActionIfNotExist } from './h5PluginAction';
export { __liveStatlogCompatible as liveStatlog } from './liveStatlog';
export { serveFrames } from './standInParent';
export type { ViewApi } from './types';
