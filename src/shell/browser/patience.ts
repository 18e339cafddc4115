/**
 * A browser that needs longer than this for one step hangs. The limit is high, since a slow disk or a busy machine can
 * delay each step for many seconds, and giving up costs the pupil the window or saved data.
 */
export const HANGS_AFTER_MS = 60_000;
