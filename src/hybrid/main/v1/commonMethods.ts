import type { HostWindow } from '@/shell';
import type { FromId, RequestEvent } from './types';

/**
 * The window of the page that asks. Frames inside a page speak for it only where the page's address contains theirs; the
 * failure of all others ends their request.
 */
export function getListenerWindow({ sender: { window } }: Pick<RequestEvent, 'sender'>, fromid: FromId): HostWindow {
  const isMeant = typeof fromid === 'number' ? fromid === window.id : fromid && window.page.url().includes(fromid);
  if (!isMeant) throw new Error(`no window of ${fromid}`);
  return window;
}

/** Records bear the id of the page that they are for; all else goes as it is. */
export function AssignCallBackData<Data>(fromid: FromId, payload: Data): Data {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return payload;
  return { ...payload, fromid };
}
