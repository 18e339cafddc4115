// Names tell what a value is ("studentName"), but a page may print the pupil's name bare, or under a name of its own. What
// pages have kept of the pupil is therefore masked wherever it stands.
import { kindOfName } from './secretNames';

const mostWords = 200;
/** Pages keep whole lessons, too, in which no pupil's record is worth the search. */
const longestRecord = 100_000;

const words = new Set<string>();
let pattern: RegExp | undefined;

/** Names and places, and birthdays. A Latin nickname or a small number would make other lines unreadable. */
const isTelling = (text: string): boolean => /^(?=.*\p{Script=Han}).{2,40}$|^\d{4}-\d\d-\d\d$/u.test(text);

const escaped = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

function remember(word: string): void {
  if (!isTelling(word) || words.has(word)) return;
  words.add(word);
  // Those of a pupil who was here long ago go first.
  for (const oldest of words) {
    if (words.size <= mostWords) break;
    words.delete(oldest);
  }
  // Of two that begin alike the longer one counts.
  const all = [...words].sort((one, other) => other.length - one.length);
  pattern = new RegExp(all.flatMap((one) => [escaped(one), escaped(encodeURIComponent(one))]).join('|'), 'g');
}

/** Looks through a record that a page keeps, and through JSON in it. */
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
      // It only looked like JSON.
    }
  }
}

export const maskPupil = (text: string, mask: string): string => (pattern ? text.replace(pattern, mask) : text);
