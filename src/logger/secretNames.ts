// Tells from a name whether its value is secret. It may be the name of a member, a header, a query parameter, a cookie
// or a stored key.

/** These words may be anywhere in the name. "RAVOZO" is the login cookie. */
const anywhere = /cookie|ravozo|token|passw|pwd|secret|signature|authoriz|credential/;

/** "authKey", "AI_DECRYPTO_KEY", "accessKeyId", but not "queryKey" or "primaryKey". */
const keys = /(?:auth|api|app|access|private|aes|des|crypto|encrypt|decrypt)key(?:id)?$/;

/** "secsign" and "connSign", but not "design". */
const signs = /(?<!de|as|re|con)sign$|^sig$/;

/** "tel" and "pphone", but not "microphone" or "Intel". */
const people =
  /(?<!micro|head|ear|i)phone(?:number|num|no)?$|mobile$|(?<!ho|in|mo)tel$|cardid$|idcard(?:no|num|number)?$/;

/** Codes that are typed or handed out once at a login. */
const onceOnly = /ticket$|vcode$|smscode$|verifycode$/;

/** "studentName", "nick_name" */
const named = 'student|user|child|parent|real|true|nick|school';
/** "ipAddress" is the place to which the pupil's network address belongs. */
const facts = 'sex|gender|grade|province|city|ip_?address|qq|wechat';

/** Facts about the pupil. Here small numbers are masked too, because the school writes 2 for a girl. */
const ofPupil = new RegExp(`(?:${named})name$|^uname$|avatar$|birth(?:day|date)$|^(?:${facts})$`);

/** "lessonId", "liveRoom", "startTime": under such a name, eleven digits are no phone number. */
const numbered = /(?:ids?|lesson|lecture|course|class|room|time|stamp)$/;

const secrets = [anywhere, keys, signs, people, onceOnly];

/** Each name that is masked contains one of these. A text without any of them is not searched for names. */
export const partsOfNames = [
  anywhere.source,
  'key|sig|phone|mobile|tel|card_?id|id_?card|ticket|code|avatar|birth',
  String.raw`(?:${named}|\bu)_?name`,
  facts,
].join('|');

export type NameKind = 'secret' | 'pupil' | 'number' | 'plain';

function kindOf(name: string): NameKind {
  const plain = name.toLowerCase().replace(/[^a-z0-9]/g, '');
  if (secrets.some((rule) => rule.test(plain))) return 'secret';
  if (ofPupil.test(plain)) return 'pupil';
  return numbered.test(plain) ? 'number' : 'plain';
}

/** Kept because names repeat from line to line. The limit is only for names that are made from data. */
const known = new Map<string, NameKind>();
const mostKnown = 5000;

export function kindOfName(name: string): NameKind {
  let kind = known.get(name);
  if (kind === undefined) {
    kind = kindOf(name);
    if (known.size >= mostKnown) known.clear();
    known.set(name, kind);
  }
  return kind;
}

/** Returns whether the value must be masked. */
export const isSecretName = (name: string): boolean => ['secret', 'pupil'].includes(kindOfName(name));

const cookieMembers = ['domain', 'path', 'url', 'httpOnly', 'secure', 'sameSite', 'expires', 'expirationDate'];

/** Recognises a cookie's record: {name, value, domain, ...}. The value of every cookie is masked. */
export const looksLikeCookie = (members: { has(name: string): boolean }) =>
  members.has('name') && members.has('value') && cookieMembers.some((member) => members.has(member));

/** Records that carry a name and its value in two members: {key, val}, {name, value}, {name, data}. */
export const nameMembers = ['name', 'key'] as const;
export const valueMembers = ['value', 'val', 'data'] as const;
