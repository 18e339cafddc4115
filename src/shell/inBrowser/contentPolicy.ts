// The school's content policies hold for its pages, as in every browser. But the school's servers know nothing of the
// client's own addresses, so the client adds them to the policies of pages that may speak to it. A stranger's frame gets
// one more policy.
import { LOCAL_HOST } from '../addresses/hosts';
import { isOfSchool, type Kind } from '../rights';

/** An answer to a page's request for a document. The page gets it when this event has been handled. */
export interface FrameAnswer extends Event {
  frameType: 'outermost-frame' | 'sub-frame' | 'fenced-frame';
  request: { url: string };
  response: { headers: Headers };
  setResponseHeaders(headers: Headers): void;
}

/** Local files, answers to synchronous calls, and the client's schemes. No such name exists in any network. */
const OWN = 'https://*.invalid';
/** The only script that pages load from the client: it measures how loud a microphone is. */
const METER = `https://${LOCAL_HOST}/static/mediaDevices/vumeter.js`;

/**
 * What pages load from the client, and which rules count if a policy has none for that. Styles, frames and all other
 * scripts are left out on purpose: some local files come from other people, and a class-mate who gets markup into a page
 * could start them.
 */
const loads = [
  { rule: 'connect-src', from: OWN, otherwise: ['default-src'] },
  { rule: 'img-src', from: OWN, otherwise: ['default-src'] },
  // Only scripts of the page can make a "blob:" address. The client's players do so when a stream has to go on.
  { rule: 'media-src', from: `${OWN} blob:`, otherwise: ['default-src'] },
  { rule: 'script-src-elem', from: METER, otherwise: ['script-src', 'default-src'] },
];

function widen(policy: string): string {
  const rules = new Map<string, string[]>();
  for (const text of policy.split(';')) {
    const [name, ...sources] = text.trim().split(/\s+/);
    // Browsers ignore a rule that comes again.
    if (name && !rules.has(name.toLowerCase())) rules.set(name.toLowerCase(), sources);
  }
  const widened = new Map(rules);
  for (const { rule, from, otherwise } of loads) {
    const sources = [rule, ...otherwise].map((name) => rules.get(name)).find(Boolean);
    // Beside an address, "none" would have no meaning.
    if (sources) widened.set(rule, [...sources.filter((source) => !/^'none'$/i.test(source)), from]);
  }
  return [...widened].map(([name, sources]) => [name, ...sources].join(' ')).join('; ');
}

/** Whether the document is in a sandbox and loses its origin, as an uploaded drawing should. */
export const isLockedIn = (policies: string): boolean =>
  policies.split(/[,;]/).some((rule) => /^\s*sandbox\b/i.test(rule) && !/\ballow-same-origin\b/i.test(rule));

/** Takes the value of the header, which can contain several policies. */
export const withClient = (policies: string): string =>
  isLockedIn(policies) ? policies : policies.split(',').map(widen).join(',');

/** The second header forbids nothing, but the school would get a report for each call of its pages. */
const headerNames = ['content-security-policy', 'content-security-policy-report-only'];

export function admitClient(answer: FrameAnswer): void {
  const { headers } = answer.response;
  const changed = headerNames.filter((name) => {
    const policies = headers.get(name) ?? '';
    const widened = withClient(policies);
    if (widened !== policies) headers.set(name, widened);
    return widened !== policies;
  });
  if (changed.length > 0) answer.setResponseHeaders(headers);
}

/** With this header, the browser lets only documents that have it, too, reach into the document. */
export const ISOLATION = 'document-isolation-policy';
export const ISOLATED = 'isolate-and-credentialless';

/**
 * Leaves a document all that it can do in its own frame. It cannot lead the page around it elsewhere, nor cover that page
 * with alerts, questions or the print preview. Strangers begin no downloads either: thousands of them would stop the class.
 */
const IN_FRAME =
  'sandbox allow-forms allow-orientation-lock allow-pointer-lock allow-popups allow-presentation ' +
  'allow-same-origin allow-scripts allow-storage-access-by-user-activation';
export const SCHOOL_IN_FRAME = `${IN_FRAME} allow-downloads`;

/** Returns the type of a document, read in the same way as the browser does it. */
function typeIn(headers: Headers): string {
  // A quoted text may contain commas.
  const types = headers.get('content-type')?.match(/("(\\.|[^"\\])*"?|[^",])+/g) ?? [];
  const last = types.map((type) => type.trim()).findLast((type) => type.includes('/') && type !== '*/*');
  return last?.split(/[\s;(]/, 1)[0].toLowerCase() ?? '';
}

/** Without a clear type, the browser looks into the document, and can find a PDF there. */
const isClear = (type: string): boolean =>
  type.includes('/') && !/^(\*\/\*|(application|unknown)\/unknown)$/.test(type);

/**
 * Keeps a stranger's frame from leading the page anywhere. A page that it had led to an empty address, or to one that it
 * has made itself, would show what the stranger wants until the client had taken the page back.
 */
export function keepInFrame(answer: FrameAnswer, kind: Kind): void {
  const { headers } = answer.response;
  // No page of the stranger may join his PDFs where they are set apart.
  headers.delete(ISOLATION);
  const type = typeIn(headers);
  const isPdf = /^(application|text)\/pdf$/.test(type);
  const isPage = isClear(type) && !isPdf;
  if (!isPage) {
    // The browser shows no PDF in a sandbox. A PDF leads nobody, but the stranger's pages could reach into its document and
    // do there what their sandbox forbids, and so could a page that follows it.
    headers.set(ISOLATION, ISOLATED);
    headers.delete('refresh');
  }
  if (!isPdf) {
    const sandbox = isOfSchool(kind) ? SCHOOL_IN_FRAME : IN_FRAME;
    // Without a clear type, the browser finds out what it is. A PDF gets no sandbox then either, and a page, which is also set
    // apart, must not reach into his PDFs.
    headers.append('content-security-policy', isPage ? sandbox : sandbox.replace(' allow-same-origin', ''));
  }
  answer.setResponseHeaders(headers);
}
