/** If an answer took longer, it may have been on its way for any time, for example while the computer slept. */
const LONGEST_WAY_MS = 3000;

/** When the school has last told its time, and what this computer's two clocks said then. */
let told = { time: Date.now(), date: Date.now(), uptime: performance.now() };
let isKnown = false;

/** Learns the school's time from the Date header of an answer. `askedAt` is what `schoolTime` said before the request. */
export function learnSchoolTime(header: unknown, askedAt: number): void {
  const time = Date.parse(String(header));
  if (!time || (isKnown && schoolTime() - askedAt > LONGEST_WAY_MS)) return;
  told = { time, date: Date.now(), uptime: performance.now() };
  isKnown = true;
}

/** The school's time in milliseconds since 1970, however this computer's clock is set. */
export function schoolTime(): number {
  // Somebody may set the first clock back, and the second one stands still while the machine sleeps.
  return told.time + Math.max(Date.now() - told.date, performance.now() - told.uptime);
}
