// Which names stand for a secret: of a member, a header, a query parameter, a cookie or a stored key.

/** Anywhere in the name. "RAVOZO" is the login cookie. */
const anywhere = /cookie|ravozo|token|passw|pwd|secret|signature|authoriz|credential/;

/** "authKey", "AI_DECRYPTO_KEY", "accessKeyId", but not "queryKey" or "primaryKey". */
const keys = /(?:auth|api|app|access|private|aes|des|crypto|encrypt|decrypt)key(?:id)?$/;

/** "secsign" and "connSign", but not "design". */
const signs = /(?<!de|as|re|con)sign$|^sig$/;

/** "tel" and "pphone", but not "microphone" or "Intel". */
const people = /(?<!micro|head|ear|i)phone(?:number|num|no)?$|mobile$|(?<!ho|in|mo)tel$|cardid$/;

/** What is typed or handed out once at a login. */
const onceOnly = /ticket$|vcode$|smscode$|verifycode$/;

const rules = [anywhere, keys, signs, people, onceOnly];

/** Names repeat from line to line; the limit only guards against names made from data. */
const known = new Map<string, boolean>();
const mostKnown = 5000;

export function isSecretName(name: string): boolean {
  let secret = known.get(name);
  if (secret === undefined) {
    const plain = name.toLowerCase().replace(/[^a-z0-9]/g, '');
    secret = rules.some((rule) => rule.test(plain));
    if (known.size >= mostKnown) known.clear();
    known.set(name, secret);
  }
  return secret;
}

const cookieMembers = ['domain', 'path', 'url', 'httpOnly', 'secure', 'sameSite', 'expires', 'expirationDate'];

/** A record {name, value, domain, ...}: whatever the cookie's name, its value is nobody's business. */
export const looksLikeCookie = (members: { has(name: string): boolean }) =>
  members.has('name') && members.has('value') && cookieMembers.some((member) => members.has(member));

/** Records that carry a name and its value in two members: {key, val}, {name, value}, {name, data}. */
export const nameMembers = ['name', 'key'] as const;
export const valueMembers = ['value', 'val', 'data'] as const;
