import { host, type HostWindow } from '@/host/shell';
import type { FromId } from './types';

/**
 * The window that a caller's id names: by its number, or by an address that its page's address contains. Of several such
 * windows it is the one that asks, when the caller is known.
 */
export function getListenerWindow(fromid: FromId | undefined, asking?: HostWindow): HostWindow | undefined {
  if (typeof fromid === 'number') return host.windows.byId(fromid);
  if (!fromid) return undefined;
  const windows = asking ? [asking, ...host.windows.all()] : host.windows.all();
  return windows.find(({ page }) => page.url().includes(fromid));
}

/** Records bear the id of the page that they are for; all else goes as it is. */
export function AssignCallBackData<Data>(fromid: FromId, payload: Data): Data {
  if (typeof payload !== 'object' || payload === null) return payload;
  return { ...payload, fromid };
}
