/** Does nothing: for callers that must hand over something to call. */
export const keep = (): void => {};
