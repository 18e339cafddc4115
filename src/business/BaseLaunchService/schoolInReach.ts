// Finds out whether the school can be reached. A network alone says little. Its line may be down, and in a hotel the
// login page answers every request until somebody has signed in.
import { request } from 'node:https';
import type { TLSSocket } from 'node:tls';
import { completeChain } from '@/common/network/transport/chain';
import { placeOf } from '@/common/network/transport/route';
import { trusted } from '@/common/network/transport/trust';
import { isSchool } from '@/config/schoolHosts';
import { builtAt } from '@/service/time';
import type { HostPage } from '@/shell';
import { getOnlinePageUrl } from './pages';

/** How long to wait for a connection. If a line is down, there is often no answer at all. */
const PATIENCE_MS = 5000;
/** The whole home page must arrive within this time, even over a slow line. */
const ANSWER_MS = 10_000;

/** Why the school's certificate is refused. The offline page has a text for each reason, and finds it by this word. */
export type Distrust = 'clock' | 'expired' | 'early' | 'name' | 'authority';

const distrusts: Readonly<Record<string, Distrust>> = {
  CERT_HAS_EXPIRED: 'expired',
  CERT_NOT_YET_VALID: 'early',
  ERR_TLS_CERT_ALTNAME_INVALID: 'name',
};

/** If the school's time differs by more than this, the clock of this machine is to blame, and not the certificate. */
const CLOCK_MS = 3_600_000;

export interface Reach {
  /** Whether the school's server accepts a secure connection. */
  isReached: boolean;
  distrust?: Distrust;
}

function ask(url: URL): Promise<Reach> {
  return new Promise((done) => {
    let distrust: Distrust | undefined;
    const question = request({
      ...placeOf(url),
      ...trusted(),
      agent: false,
      method: 'HEAD',
      headers: { host: url.host },
      // The certificate is checked below. Behind a refused one, nothing but the time is asked for, and only for a text.
      rejectUnauthorized: false,
    });
    const end = (isReached: boolean): void => {
      clearTimeout(timer);
      question.destroy();
      done({ isReached, ...(distrust && { distrust }) });
    };
    const timer = setTimeout(() => end(false), PATIENCE_MS);
    question.on('error', () => end(false));
    question.once('socket', (socket) =>
      socket.once('secureConnect', () => {
        const { authorized, authorizationError } = socket as TLSSocket;
        if (authorized) return end(true);
        distrust = distrusts[String(authorizationError)] ?? 'authority';
        if (distrust !== 'expired' && distrust !== 'early') return end(false);
        if (Date.now() >= builtAt) return question.end();
        distrust = 'clock';
        end(false);
      }),
    );
    question.once('response', ({ headers }) => {
      if (Math.abs(Date.parse(headers.date ?? '') - Date.now()) > CLOCK_MS) distrust = 'clock';
      end(false);
    });
  });
}

/** Looks for the school without a page. Used at the start, when no page can ask yet, and after a refused certificate. */
export async function findSchool(): Promise<Reach> {
  const url = new URL(getOnlinePageUrl());
  if (url.protocol !== 'https:') return { isReached: true };
  const reach = await ask(url);
  return reach.distrust === 'authority' && (await completeChain(placeOf(url))) ? ask(url) : reach;
}

/** Fetches the home page from within the offline page, because this takes the same way as loading it in the browser. */
export async function hasSchoolAnswered(page: HostPage): Promise<boolean> {
  const url = getOnlinePageUrl();
  // The offline page must not fetch plain http. Only a test school on the own machine or network uses that.
  if (!url.startsWith('https:')) return true;
  const options = `{ cache: 'no-store', signal: AbortSignal.timeout(${ANSWER_MS}) }`;
  // Some servers can show an application only with the status 404.
  const question = `fetch(${JSON.stringify(url)}, ${options}).then(async (answer) => {
    const text = answer.status < 500 ? await answer.text() : '';
    return (answer.ok ? text !== '' : /<script/i.test(text)) && answer.url;
  })`;
  const address = await page.run(question).catch(() => undefined);
  return typeof address === 'string' && isSchool(address);
}
