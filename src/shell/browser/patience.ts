/**
 * A browser that needs longer than this for one step hangs. The limit is high, since a slow disk or a busy machine can
 * delay each step for many seconds, and giving up costs the pupil the window or saved data.
 */
export const HANGS_AFTER_MS = 60_000;

/** A browser that has given no first answer by then has failed. A person would not wait longer for a first window. */
export const ANSWERS_WITHIN_MS = 30_000;
