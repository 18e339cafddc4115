// Finds out whether the school can be reached. A network alone says little. Its line may be down, and in a hotel the
// login page answers every request until somebody has signed in.
import { connect } from 'node:tls';
import { trusted } from '@/common/network/transport/agents';
import { routeTo } from '@/common/network/transport/route';
import { isSchool } from '@/config/schoolHosts';
import type { HostPage } from '@/shell';
import { getOnlinePageUrl } from './pages';

/** How long to wait for a connection. If a line is down, there is often no answer at all. */
const PATIENCE_MS = 5000;
/** The whole home page must arrive within this time, even over a slow line. */
const ANSWER_MS = 10_000;

/** Returns whether the school's server accepts a secure connection. Used at the start, when no page can ask yet. */
export function canReachSchool(): Promise<boolean> {
  const { protocol, hostname, port } = new URL(getOnlinePageUrl());
  if (protocol !== 'https:') return Promise.resolve(true);
  return new Promise((done) => {
    const socket = connect({ ...routeTo(hostname, Number(port) || 443), servername: hostname, ...trusted() });
    const end = (isReached: boolean): void => {
      clearTimeout(timer);
      socket.destroy();
      done(isReached);
    };
    const timer = setTimeout(() => end(false), PATIENCE_MS);
    socket.once('secureConnect', () => end(true)).once('error', () => end(false));
  });
}

/** Fetches the home page from within the offline page, because this takes the same way as loading it in the browser. */
export async function hasSchoolAnswered(page: HostPage): Promise<boolean> {
  const url = getOnlinePageUrl();
  // The offline page must not fetch plain http. Only a test school on the own machine or network uses that.
  if (!url.startsWith('https:')) return true;
  const options = `{ cache: 'no-store', signal: AbortSignal.timeout(${ANSWER_MS}) }`;
  const question = `fetch(${JSON.stringify(url)}, ${options}).then(
    async (answer) => answer.ok && (await answer.text()) !== '' && answer.url,
  )`;
  const address = await page.run(question).catch(() => undefined);
  return typeof address === 'string' && isSchool(address);
}
