/** What the plug-ins that live in a page need of the main process. */
export const PluginChannel = {
  /** Request with the path of a kept lesson's playlist: the path of one that can be played, "" when there is none. */
  LESSON: 'plugins/lesson',
  /** Request with the bytes of a picture and its path. Fails when it is not written. */
  PICTURE: 'plugins/picture',
} as const;
