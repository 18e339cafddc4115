import { to } from '@/utils/pending';

type Bail = (reason: unknown) => void;

/** Runs the task until it returns true, bails or has run `maxReTry` times. The task itself must note how it went. */
export async function handleRetryContainer(task: (bail: Bail) => unknown, maxReTry = 3): Promise<true> {
  let bail!: Bail;
  const bailed = new Promise<{ reason: unknown }>((resolve) => (bail = (reason) => resolve({ reason })));
  for (let run = 0; run < maxReTry; run++) {
    const outcome = await Promise.race([bailed, to((async () => task(bail))())]);
    if ('reason' in outcome) return stopped(outcome.reason);
    if (outcome[1]) return true;
  }
  return stopped('max retry done');
}

function stopped(reason: unknown): true {
  console.warn('retry error', reason);
  return true;
}
