// What names tell of their values: those of a member, a header, a query parameter, a cookie or a stored key.

/** Anywhere in the name. "RAVOZO" is the login cookie. */
const anywhere = /cookie|ravozo|token|passw|pwd|secret|signature|authoriz|credential/;

/** "authKey", "AI_DECRYPTO_KEY", "accessKeyId", but not "queryKey" or "primaryKey". */
const keys = /(?:auth|api|app|access|private|aes|des|crypto|encrypt|decrypt)key(?:id)?$/;

/** "secsign" and "connSign", but not "design". */
const signs = /(?<!de|as|re|con)sign$|^sig$/;

/** "tel" and "pphone", but not "microphone" or "Intel". */
const people =
  /(?<!micro|head|ear|i)phone(?:number|num|no)?$|mobile$|(?<!ho|in|mo)tel$|cardid$|idcard(?:no|num|number)?$/;

/** What is typed or handed out once at a login. */
const onceOnly = /ticket$|vcode$|smscode$|verifycode$/;

/**
 * The pupil's record, and the place where the pupil's network address lies ("ipAddress"). Its small numbers tell as much as
 * its texts: the school writes a girl as 2.
 */
const ofPupil =
  /(?:student|user|child|parent|real|true|nick|school)name$|^uname$|avatar$|birth(?:day|date)$|^(?:sex|gender|grade|province|city|ipaddress|qq|wechat)$/;

/** "lessonId", "liveRoom", "startTime": eleven digits are no phone number here. */
const numbered = /(?:ids?|lesson|lecture|course|class|room|time|stamp)$/;

const secrets = [anywhere, keys, signs, people, onceOnly];

export type NameKind = 'secret' | 'pupil' | 'number' | 'plain';

function kindOf(name: string): NameKind {
  const plain = name.toLowerCase().replace(/[^a-z0-9]/g, '');
  if (secrets.some((rule) => rule.test(plain))) return 'secret';
  if (ofPupil.test(plain)) return 'pupil';
  return numbered.test(plain) ? 'number' : 'plain';
}

/** Names repeat from line to line; the limit only guards against names made from data. */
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

/** Whether the value is nobody's business. */
export const isSecretName = (name: string): boolean => ['secret', 'pupil'].includes(kindOfName(name));

const cookieMembers = ['domain', 'path', 'url', 'httpOnly', 'secure', 'sameSite', 'expires', 'expirationDate'];

/** A record {name, value, domain, ...}: whatever the cookie's name, its value is nobody's business. */
export const looksLikeCookie = (members: { has(name: string): boolean }) =>
  members.has('name') && members.has('value') && cookieMembers.some((member) => members.has(member));

/** Records that carry a name and its value in two members: {key, val}, {name, value}, {name, data}. */
export const nameMembers = ['name', 'key'] as const;
export const valueMembers = ['value', 'val', 'data'] as const;
