// Masks secrets in running text: in addresses, headers, forms, and in JSON at any depth of quoting.
import { maskLogins } from './logins';
import { maskPupil } from './pupilWords';
import { isSecretName, kindOfName, looksLikeCookie, nameMembers, partsOfNames, valueMembers } from './secretNames';

/** Replaces a secret. */
export const MASK = '***';

/** Most lines contain nothing suspicious, and need only this one test. */
const suspicious = new RegExp(
  String.raw`${partsOfNames}|bearer|base64|iVBOR|/9j/|value|://[^/\s]*@|1[3-9]\d-?\d{4}|\d{15}`,
  'i',
);

// A quotation mark may be escaped, five times over at most, or percent-encoded.
const quote = String.raw`(?:\\{0,31}["']|%22)`;
const pair = new RegExp(String.raw`(?<![\w$-])([\w$-]+)(${quote})?[ \t]{0,3}(?:[:=]|%3[AD])[ \t]{0,3}`, 'gi');
const quoted = new RegExp(String.raw`(${quote})(.*?)(?<!\\)\1`, 'sy');
const bare = /(?:(?:Bearer|Basic|Digest)\s+)?[^\s"'&;,<>\\(){}[\]]+/iy;
/** The rest of a cookie header: all further parts of the form "; name=value". */
const moreCookies = /(?:;\s*[^\s;="'\\]+=[^\s;"'\\]*)+/y;

/** Switches and small codes are no secrets, and readers of the log need them. */
const harmless = /^(?:true|false|null|undefined|-?\d{1,3}|)$/;
const absent = /^(?:null|undefined|)$/;

const flatRecord = /\{[^{}]*\}/g;
const member = new RegExp(String.raw`${quote}(\w+)${quote}\s*:\s*(${quote})(.*?)(?<!\\)\2`, 'gs');

const bearer = /\b(Bearer)\s+[\w.~+/=-]{8,}/gi;
const userInAddress = /(:\/\/[^\s/:@"']*):[^\s/@"']+@/g;
/** Screenshots may lack the "data:" in front. They are recognised by the first bytes of a PNG or a JPEG. */
const content = /(;base64,|(?=iVBORw0KGgo|\/9j\/))([\w+/=%]{100,})/g;
// Numbers in JSON are mostly sizes and times, and a phone number among them is found by its name. If a point or an
// underscore and more digits follow, the digits belong to a time or to a key made of several ids.
const alone = (digits: string): RegExp =>
  new RegExp(
    String.raw`(?:(?<=\\[nrt])|(?<![0-9A-Za-z]|\d[._]|["']\s{0,2}:\s{0,2}))${digits}(?![0-9A-Za-z]|[._]\d)`,
    'g',
  );
const phone = alone(String.raw`(?:(?:\+|00)?86[- ]?)?1[3-9]\d-?\d{4}-?\d{4}`);
const date = String.raw`(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\d|3[01])`;
const identityCard = alone(String.raw`[1-9]\d{5}(?:19|20)\d{2}${date}\d{3}[\dXx]`);
const oldIdentityCard = alone(String.raw`[1-9]\d{7}${date}\d{3}`);

/** Finds the name that belongs to a number, also if the number is in a list or in a path. */
const before =
  /([\w$-]*[A-Za-z])(?:\\{0,31}["']|%22)?\s{0,2}(?:[:=：/_-]|%3A|%3D)(?:[\s[\\"']|%22|%5B)*(?:\d+(?:[\s\\"']|%22)*(?:,|%2C)(?:[\s\\"']|%22)*)*$/i;
const longestBefore = 100;

/** Ids and times of eleven digits look like phone numbers. Only the name before them shows what they are. */
function unlessNumbered(digits: string, at: number, text: string): string {
  const name = before.exec(text.slice(Math.max(0, at - longestBefore), at))?.[1];
  return name !== undefined && kindOfName(name) === 'number' ? digits : MASK;
}

const weights = [7, 9, 10, 5, 8, 4, 2, 1, 6, 3, 7, 9, 10, 5, 8, 4, 2];

/** The last character of an identity card's number is a check digit. In an id it would fit only by chance. */
function unlessOther(digits: string): string {
  const sum = weights.reduce((total, weight, index) => total + weight * Number(digits[index]), 0);
  return '10X98765432'[sum % 11] === digits[17]?.toUpperCase() ? MASK : digits;
}

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

/** Masks what follows a secret name. All other values are searched too, because an address may contain a token. */
function maskPairs(text: string): string {
  let result = '';
  let done = 0;
  pair.lastIndex = 0;
  for (let found = pair.exec(text); found; found = pair.exec(text)) {
    const kind = kindOfName(found[1] ?? '');
    if (kind !== 'secret' && kind !== 'pupil') continue;
    const start = pair.lastIndex;
    const inQuotes = matchAt(quoted, text, start);
    const value = inQuotes ?? matchAt(bare, text, start);
    if (!value || (kind === 'pupil' ? absent : harmless).test(inQuotes?.[2] ?? value[0])) continue;
    // The mask of a number in JSON gets quotation marks, so that the text stays valid JSON.
    const mark = (inQuotes?.[1] ?? found[2]) || '';
    let end = start + value[0].length;
    if (!inQuotes && /cookie|ravozo/i.test(found[1] ?? '')) end += matchAt(moreCookies, text, end)?.[0].length ?? 0;
    result += text.slice(done, start) + mark + MASK + mark;
    done = end;
    pair.lastIndex = end;
  }
  return done === 0 ? text : result + text.slice(done);
}

/** Masks JSON records that have a name and its value in two members. */
function maskRecords(text: string): string {
  return text.replace(flatRecord, (record) => {
    const members = new Map([...record.matchAll(member)].map((found) => [found[1] ?? '', found[3] ?? '']));
    const isNamed = nameMembers.some((name) => isSecretName(members.get(name) ?? ''));
    if (!isNamed && !looksLikeCookie(members)) return record;
    return record.replace(member, (all, name: string, mark: string, value: string) =>
      value !== '' && valueMembers.some((one) => one === name)
        ? `${all.slice(0, all.length - value.length - mark.length)}${MASK}${mark}`
        : all,
    );
  });
}

/** Logins come first: a part of one can look like a phone number, and masking only that would leave the rest readable. */
export function redactText(text: string): string {
  const rest = maskLogins(text, MASK);
  return maskPupil(suspicious.test(rest) ? maskSecrets(rest) : rest, MASK);
}

function maskSecrets(text: string): string {
  let result = maskPairs(text);
  if (result.includes('{')) result = maskRecords(result);
  return result
    .replace(bearer, `$1 ${MASK}`)
    .replace(userInAddress, `$1:${MASK}@`)
    .replace(content, (_all, start: string, data: string) => `${start}<${data.length} characters>`)
    .replace(identityCard, unlessOther)
    .replace(oldIdentityCard, unlessNumbered)
    .replace(phone, unlessNumbered);
}
