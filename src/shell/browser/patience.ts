/**
 * A browser that needs longer than this for one step hangs. The limit is high, since a slow disk or a busy machine can
 * delay each step for many seconds, and giving up costs the pupil the window or saved data.
 */
export const HANGS_AFTER_MS = 60_000;

/**
 * A browser that has given no first answer by then has failed. Just after an old computer was switched on, its disk can
 * need more than a minute to read the browser.
 */
export const ANSWERS_WITHIN_MS = 120_000;
