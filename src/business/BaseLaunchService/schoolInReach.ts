// Whether the school can be reached. That there is a network says little: its line may be down, and until somebody has
// signed in, a hotel's login page answers in everybody's place.
import { connect } from 'node:tls';
import { trusted } from '@/common/network/transport/agents';
import { routeTo } from '@/common/network/transport/route';
import { isSchool } from '@/config/schoolHosts';
import type { HostPage } from '@/shell';
import { getOnlinePageUrl } from './pages';

/** A line that is down leaves many questions without any answer. */
const PATIENCE_MS = 5000;
/** The whole home page, over a slow line too. */
const ANSWER_MS = 10_000;

/** Before there is a page to ask from: whether the school's own server takes a secure connection. */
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

/** Asks for the home page from the page that stands in for it: the browser would fetch it in the same way. */
export async function hasSchoolAnswered(page: HostPage): Promise<boolean> {
  const url = getOnlinePageUrl();
  // The offline page may not ask plain http, which a school has on one's own machine or network at most.
  if (!url.startsWith('https:')) return true;
  const options = `{ cache: 'no-store', signal: AbortSignal.timeout(${ANSWER_MS}) }`;
  const question = `fetch(${JSON.stringify(url)}, ${options}).then(
    async (answer) => answer.ok && (await answer.text()) !== '' && answer.url,
  )`;
  const address = await page.run(question).catch(() => undefined);
  return typeof address === 'string' && isSchool(address);
}
