let last = 0;

/** The time in ms, and never the same one twice: two calls must not share an answer. */
export const clockKey = (): number => (last = Math.max(Date.now(), last + 1));
