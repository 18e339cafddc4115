import { exchange } from '@/common/network/transport/exchange';
import { host } from '@/shell';

export interface SiteCheck {
  url: string;
  /** The site has answered, and not with an error. */
  ok: boolean;
  /** Milliseconds until the answer began. */
  ms: number;
}

/** A site that is silent for so long does not answer. */
const PATIENCE_MS = 3000;

/** Never fails. A machine without a network does not even ask. */
export async function checkSite(url: string): Promise<SiteCheck> {
  const began = performance.now();
  const result = (ok: boolean): SiteCheck => ({ url, ok, ms: Math.round(performance.now() - began) });
  if (!host.network.isOnline()) return result(false);
  try {
    const signal = AbortSignal.timeout(PATIENCE_MS);
    const answer = await exchange({ url: new URL(url), method: 'GET', headers: {}, signal });
    answer.on('error', () => undefined).destroy();
    return result((answer.statusCode ?? 500) < 400);
  } catch {
    return result(false);
  }
}
