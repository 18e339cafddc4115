/** The page's local storage. The client hands all of it to the offline pages, which know the keys by these names. */
export type StorageKey =
  /** "true" while a pupil is signed in. */
  | 'is_login'
  /** "true" or "false": the box in the login overlay. At "false", the client's next start signs the pupil out. */
  | 'auto_login'
  /** The user record as JSON. */
  | 'win_student_userInfo'
  // From the client: its version name, the device's id and its version code.
  | 'versionName'
  | 'stuwin_cuid'
  | 'vsCode'
  /** With the version code: "true" once a device check was finished. */
  | `IS_DEVICE_TESTED${string}`
  /** The last device check as JSON. */
  | 'ENG_DEVICE_CHECK'
  | 'speakerId'
  | 'recorderId'
  | 'cameraId'
  | 'cameraName'
  // Shared with the player of downloaded lessons: the lesson to play, and the position at which each lesson was left.
  | 'current_playback_cache'
  | 'vod_player_record_list';

export const pageStorage = {
  get: (key: StorageKey): string | null => localStorage.getItem(key),
  set: (key: StorageKey, text: string): void => localStorage.setItem(key, text),
  remove: (key: StorageKey): void => localStorage.removeItem(key),
};
