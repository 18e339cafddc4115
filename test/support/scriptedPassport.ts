// In place of `fetch`, for tests of the login SDK: a passport that answers what it is told to, under a clock of the test's.
import { afterEach, beforeEach, vi } from 'vitest';

type Scripted = Record<string, unknown> | (() => Response | Promise<Response>);

export function scriptedPassport() {
  const passport = {
    /** By the last part of the path. What is not named is accepted. */
    answers: {} as Partial<Record<string, Scripted>>,
    requests: [] as { url: string; name: string; fields: Record<string, string> }[],
    sent: (name: string) => passport.requests.filter((one) => one.name === name).map(({ fields }) => fields),
  };
  let now = Date.now();

  beforeEach(() => {
    // The SDK remembers when it has last asked.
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
