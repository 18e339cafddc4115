import type { HostWindow } from '@/shell';
import type { FromId, RequestEvent } from './types';

/**
 * Returns the window of the page that asks. A frame inside a page may act for the window only if the page's address
 * contains the frame's own. Any other frame's request ends with this error.
 */
export function getListenerWindow({ sender: { window } }: Pick<RequestEvent, 'sender'>, fromid: FromId): HostWindow {
  const isMeant = typeof fromid === 'number' ? fromid === window.id : fromid && window.page.url().includes(fromid);
  if (!isMeant) throw new Error(`no window of ${fromid}`);
  return window;
}

/** Adds the id of the page that a record is for. Values that are no records stay as they are. */
export function AssignCallBackData<Data>(fromid: FromId, payload: Data): Data {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return payload;
  return { ...payload, fromid };
}
