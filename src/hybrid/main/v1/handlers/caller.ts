import type { HostWindow } from '@/shell';
import { getListenerWindow } from '../commonMethods';
import type { FromId, RequestEvent } from '../types';

/** The window of the page that asks. Frames inside a page speak for no window. */
export function callerWindow({ sender }: Pick<RequestEvent, 'sender'>, fromid: FromId): HostWindow {
  const window = getListenerWindow(fromid, sender.window);
  if (!window) throw new Error(`no window of ${fromid}`);
  return window;
}
