let last = 0;

/** Returns the time in ms, but never the same number twice: two calls must not share an answer. */
export const clockKey = (): number => (last = Math.max(Date.now(), last + 1));
