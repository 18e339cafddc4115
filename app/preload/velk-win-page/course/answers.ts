// Helps pages to read the answers of services, in which any field may be missing.
import { eventBus } from '../shell/eventBus';
import { $toast } from '../shell/widgets/toast';

export type LoadStatus = 'success' | 'loading' | 'fail';

export const LoadType = {
  /** The page's first load, which the page's own mask covers. */
  INIT_LOAD: 'init',
  /** The pupil has asked for the load, and sees its progress. */
  REFRESH_LOAD: 'refresh',
  /** Loads in the background. A failure changes nothing. */
  SILEN_LOAD: 'update',
  MORE_LOAD: 'more',
} as const;
export type LoadType = (typeof LoadType)[keyof typeof LoadType];

/** Returns undefined if the request fails. These pages treat that like an answer without the field that they need. */
export const answerOf = <Answer>(request: Promise<Answer>): Promise<Answer | undefined> =>
  request.catch(() => undefined);

/** The answer to a request without which a press of the pupil can do nothing. The mask keeps further presses away. */
export async function answerToPress<Answer>(request: Promise<Answer>): Promise<Answer | undefined> {
  eventBus.$emit('showLivingLoading', true);
  const answer = await answerOf(request);
  eventBus.$emit('showLivingLoading', false);
  if (!answer) $toast({ msg: '加载失败，请重试' });
  return answer;
}
