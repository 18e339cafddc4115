/** When the school has last told its time, and what this computer's two clocks said then. */
let told = { time: Date.now(), date: Date.now(), uptime: performance.now() };

/** Learns the school's time from the Date header of an answer. */
export function learnSchoolTime(header: unknown): void {
  const time = Date.parse(String(header));
  if (time) told = { time, date: Date.now(), uptime: performance.now() };
}

/** The school's time in milliseconds since 1970, however this computer's clock is set. */
export function schoolTime(): number {
  // Somebody may set the first clock back, and the second one stands still while the machine sleeps.
  return told.time + Math.max(Date.now() - told.date, performance.now() - told.uptime);
}
