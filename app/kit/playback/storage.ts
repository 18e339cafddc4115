// What the pages about kept lessons remember in the page's storage, which all built-in pages share.

export const StorageKey = {
  /** Downloads on which no transfer has reported yet, by user id. */
  pending: 'download_loading_list',
  /** How far each room of a lesson has been watched. */
  watched: 'vod_player_record_list',
  /** The lesson that a player is being opened for. */
  opening: 'current_playback_cache',
} as const;

export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** What is absent or damaged counts as empty. */
export function storedRecord(key: string): Record<string, unknown> {
  try {
    const value: unknown = JSON.parse(localStorage.getItem(key) || '{}');
    if (isRecord(value)) return value;
  } catch {
    // Told below.
  }
  console.warn(`${key} in the page's storage is damaged`);
  return {};
}

export const store = (key: string, value: object): void => localStorage.setItem(key, JSON.stringify(value));
