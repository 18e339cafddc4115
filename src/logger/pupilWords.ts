// A member's name such as "studentName" shows that its value must be masked. But a page may also log the pupil's name
// alone, or as another member. So this file remembers what pages have stored about the pupil, and masks it everywhere.
import { kindOfName } from './secretNames';

const mostWords = 200;
/** Pages also store whole lessons. These are not searched: it would take long, and they say little about the pupil. */
const longestRecord = 100_000;

const words = new Set<string>();
let pattern: RegExp | undefined;

/** Accepts Chinese texts and birthdays. Masking Latin nicknames or small numbers would make other lines unreadable. */
const isTelling = (text: string): boolean => /^(?=.*\p{Script=Han}).{2,40}$|^\d{4}-\d\d-\d\d$/u.test(text);

export const escaped = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

function remember(word: string): void {
  if (!isTelling(word) || words.has(word)) return;
  words.add(word);
  // The oldest words are dropped first. They may belong to a pupil who was here long ago.
  for (const oldest of words) {
    if (words.size <= mostWords) break;
    words.delete(oldest);
  }
  // If two words begin alike, the longer one must match first.
  const all = [...words].sort((one, other) => other.length - one.length);
  pattern = new RegExp(all.flatMap((one) => [escaped(one), escaped(encodeURIComponent(one))]).join('|'), 'g');
}

/** Searches a record that a page stores, and JSON texts in it, for words about the pupil. */
export function rememberPupil(record: unknown, name = ''): void {
  if (typeof record === 'object' && record !== null) {
    for (const [key, value] of Object.entries(record)) rememberPupil(value, key);
  } else if (typeof record !== 'string' || record.length > longestRecord) {
    return;
  } else if (kindOfName(name) === 'pupil') {
    remember(record);
  } else if (/^\s*[[{]/.test(record)) {
    try {
      rememberPupil(JSON.parse(record));
    } catch {
      // The text only looked like JSON.
    }
  }
}

export const maskPupil = (text: string, mask: string): string => (pattern ? text.replace(pattern, mask) : text);
