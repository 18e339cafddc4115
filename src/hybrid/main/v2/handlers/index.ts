import type { HandlersV2 } from '../types';
import { coursewareHandlers } from './courseware';
import { dataHandlers } from './data';
import { fileHandlers } from './files';
import { httpHandlers } from './http';
import { machineHandlers } from './machine';
import { monitorHandlers } from './monitor';
import { NativeUIFunc } from './nativeUI';
import { roomFlowHandlers } from './roomFlow';
import { roomWindowHandlers } from './roomWindow';
import { BrowserViewFunc } from './views';

/** The handler of each request of the second generation. Does not compile while one is missing. */
export const handlersV2: HandlersV2 = {
  ...BrowserViewFunc,
  ...roomWindowHandlers,
  ...roomFlowHandlers,
  ...coursewareHandlers,
  ...dataHandlers,
  ...httpHandlers,
  ...fileHandlers,
  ...machineHandlers,
  ...monitorHandlers,
  ...NativeUIFunc,
};
