/** Both players of kept lessons skip damaged parts and show this text. */
export const SKIPPED_DAMAGE = '这一段视频已损坏，已为你跳过';
