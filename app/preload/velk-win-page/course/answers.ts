// What pages share in reading the answers of services, which may lack any field.

export type LoadStatus = 'success' | 'loading' | 'fail';

export const LoadType = {
  /** The page's first load, which the page's own mask covers. */
  INIT_LOAD: 'init',
  /** The pupil has asked for it and sees it loading. */
  REFRESH_LOAD: 'refresh',
  /** In the background; its failure changes nothing. */
  SILEN_LOAD: 'update',
  MORE_LOAD: 'more',
} as const;
export type LoadType = (typeof LoadType)[keyof typeof LoadType];

/** Nothing for a request that has failed: to these pages it is the same as an answer without their field. */
export const answerOf = <Answer>(request: Promise<Answer>): Promise<Answer | undefined> =>
  request.catch(() => undefined);

/** The entries of what should be a list of records. */
export const listOf = <Entry>(list: Entry[] | undefined): Entry[] => (Array.isArray(list) ? list.filter(Boolean) : []);
