import { host, type HostWindow } from '@/shell';
import type { FromId } from './types';

/**
 * The window that a caller's id names: by its number, or by an address that its page's address contains. A caller that is
 * known can name its own window only.
 */
export function getListenerWindow(fromid: FromId | undefined, own?: HostWindow): HostWindow | undefined {
  const windows = own ? [own] : host.windows.all();
  if (typeof fromid === 'number') return windows.find(({ id }) => id === fromid);
  return fromid ? windows.find(({ page }) => page.url().includes(fromid)) : undefined;
}

/** Records bear the id of the page that they are for; all else goes as it is. */
export function AssignCallBackData<Data>(fromid: FromId, payload: Data): Data {
  if (typeof payload !== 'object' || payload === null || Array.isArray(payload)) return payload;
  return { ...payload, fromid };
}
