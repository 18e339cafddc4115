/** Minutes are not capped: "121:05". */
export const formatMinSec = (seconds: number): string =>
  [seconds / 60, seconds % 60].map((part) => String(Math.floor(part)).padStart(2, '0')).join(':');
