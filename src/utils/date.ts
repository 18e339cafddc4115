/** Formats a local time. Characters that belong to no token are copied, including braces. */
export function dateFormat(time: number | Date = Date.now(), format = 'YYYY-MM-DD HH:mm:ss'): string {
  const date = new Date(time);
  const parts: Record<string, number> = {
    YYYY: date.getFullYear(),
    MM: date.getMonth() + 1,
    DD: date.getDate(),
    HH: date.getHours(),
    mm: date.getMinutes(),
    ss: date.getSeconds(),
  };
  return format.replace(/YYYY|MM|DD|HH|mm|ss/g, (token) => String(parts[token]).padStart(token.length, '0'));
}

/** The stamp of log files and upload folders. */
export const logDateFormat = (): string => dateFormat(Date.now(), 'YYYY-MM-DD-HHmmss');
