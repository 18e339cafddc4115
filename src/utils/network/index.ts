/** Does nothing, for callers that must hand over a function. */
export const keep = (): void => {};
