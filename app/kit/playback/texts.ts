/** Both players of kept lessons pass over what cannot be played, and say so. */
export const SKIPPED_DAMAGE = '这一段视频已损坏，已为你跳过';
