/** After so many failed retries, all later ones are put off. */
export const MAX_RETRY_COUNT = 3;
/** Milliseconds by which they are put off. */
export const SLEEP_TIME = 3000;
