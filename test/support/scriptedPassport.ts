// For tests of the login SDK: replaces `fetch` with a login service whose answers the test sets, and the clock.
import { afterEach, beforeEach, vi } from 'vitest';

type Scripted = Record<string, unknown> | (() => Response | Promise<Response>);

export function scriptedPassport() {
  const passport = {
    /** Answers by the last part of the path. All other requests succeed. */
    answers: {} as Partial<Record<string, Scripted>>,
    requests: [] as { url: string; name: string; fields: Record<string, string> }[],
    sent: (name: string) => passport.requests.filter((one) => one.name === name).map(({ fields }) => fields),
  };
  let now = Date.now();

  beforeEach(() => {
    // An hour later than in the last test, because the SDK remembers when it has last asked.
    vi.useFakeTimers({ now: (now += 3_600_000) });
    Object.assign(passport, { answers: {}, requests: [] });
    vi.stubGlobal('fetch', async (url: string, { body }: { body: string }) => {
      const name = /(\w+)\?ajax$/.exec(url)![1];
      passport.requests.push({ url, name, fields: Object.fromEntries(new URLSearchParams(body)) });
      const answer = passport.answers[name] ?? { errNo: 0, data: {} };
      return typeof answer === 'function' ? answer() : Response.json(answer);
    });
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });
  return passport;
}
