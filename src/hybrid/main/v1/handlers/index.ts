import type { HandlersV1 } from '../types';
import { navigationHandlers } from './navigation';
import { networkHandlers } from './network';
import { pictureHandlers } from './pictures';
import { placeHandlers } from './places';
import { recordHandlers } from './records';
import { sessionHandlers } from './session';
import { systemHandlers } from './system';
import { windowHandlers } from './windows';

/** The handler of each request of the first generation. Does not compile while one is missing. */
export const handlers = {
  ...windowHandlers,
  ...navigationHandlers,
  ...sessionHandlers,
  ...recordHandlers,
  ...pictureHandlers,
  ...placeHandlers,
  ...networkHandlers,
  ...systemHandlers,
} satisfies HandlersV1;
