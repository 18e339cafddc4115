// After a renewal, many servers show only their own certificate, and not the one between it and the authority's. Browsers
// then fetch what is missing from the address that a certificate names for its issuer's, and so do the client's own
// connections. Otherwise the school's pages would load, but nothing else.
import { X509Certificate } from 'node:crypto';
import { lookup } from 'node:dns/promises';
import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';
import { isIPv6 } from 'node:net';
import { connect } from 'node:tls';
import { HttpLog } from '@/logger';
import { isNearby } from '@/shell/addresses/nearby';
import { errorJson } from '@/utils/errors';
import { collect } from './collect';
import { redirectOf } from './redirect';
import { type Place, placeOf } from './route';
import { addLinks, authorities, knownLinks } from './trust';

const LIMIT_MS = 5000;
/** Real chains have one or two certificates between the server's and the authority's. */
const MOST_LINKS = 4;
const MOST_REDIRECTS = 4;
const MOST_BYTES = 64 * 1024;

/** Returns whether a connection has failed because the server leaves out certificates, or has an unknown authority. */
export const leavesOut = (error: unknown): boolean =>
  /^UNABLE_TO_(VERIFY_LEAF_SIGNATURE|GET_ISSUER_CERT)/.test(String((error as NodeJS.ErrnoException).code));

const isFrom = (certificate: X509Certificate, issuer: X509Certificate): boolean =>
  certificate.checkIssued(issuer) && certificate.verify(issuer.publicKey);

/** Returns the server's certificate, whoever has issued it, and its address. Nothing is sent to the server. */
async function askServer(place: Place, signal: AbortSignal): Promise<{ shown: X509Certificate; address: string }> {
  const socket = connect({ ...place, rejectUnauthorized: false });
  try {
    await once(socket, 'secureConnect', { signal });
    return { shown: socket.getPeerX509Certificate()!, address: socket.remoteAddress! };
  } finally {
    socket.destroy();
  }
}

/**
 * Fetches a file over plain http, as issuers offer their certificates. Anybody can write an address into a certificate, so
 * it must not lead to this machine or its network. Only the server's own machine may lie there.
 */
async function fetchFrom(address: string, server: string, signal: AbortSignal): Promise<Buffer> {
  let url = new URL(address);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    if (url.protocol !== 'http:') break;
    const { host, port } = placeOf(url);
    const { address: found } = await lookup(host);
    if (found !== server && isNearby(`http://${isIPv6(found) ? `[${found}]` : found}`)) break;
    const request = get({
      host: found,
      port,
      path: url.pathname + url.search,
      headers: { host: url.host },
      agent: false,
      signal,
    });
    // An error after the beginning of the answer also reaches the reader of its body.
    request.on('error', () => {});
    const [response] = (await once(request, 'response')) as [IncomingMessage];
    if (response.statusCode === 200) return collect(response, MOST_BYTES);
    response.destroy();
    const next = redirectOf(response, url);
    if (!next) break;
    url = new URL(next);
  }
  throw new Error(`No certificate can be fetched from ${url.href}`);
}

/** Returns the certificates in a file: one in DER or PEM, or several as PKCS#7. */
async function certificatesIn(file: Buffer): Promise<X509Certificate[]> {
  const [, text] = /-----BEGIN [^-]+-----([^-]+)-----END/.exec(file.toString('latin1')) ?? [];
  const bytes = text ? Buffer.from(text, 'base64') : file;
  const { Constructed, fromBER, ObjectIdentifier } = await import('asn1js');
  const membersOf = (node: unknown) => (node instanceof Constructed ? node.valueBlock.value : []);
  const [kind, content] = membersOf(fromBER(bytes).result);
  if (!(kind instanceof ObjectIdentifier)) return [new X509Certificate(bytes)];
  const bundle = membersOf(membersOf(content)[0]).find(({ idBlock }) => idBlock.tagClass === 3);
  return membersOf(bundle).map(({ valueBeforeDecodeView }) => new X509Certificate(valueBeforeDecodeView));
}

async function issuerOf(certificate: X509Certificate, server: string, signal: AbortSignal): Promise<X509Certificate> {
  const known = knownLinks.find((link) => isFrom(certificate, link));
  if (known) return known;
  const addresses = certificate.toLegacyObject().infoAccess?.['CA Issuers - URI'] ?? [];
  const address = addresses.find((one) => one.startsWith('http:'));
  if (!address) throw new Error(`No address for the issuer of ${certificate.subject}`);
  const fetched = await certificatesIn(await fetchFrom(address, server, signal));
  // OpenSSL takes a certificate that has issued itself for an authority. But only known authorities count, and only as
  // long as they are valid.
  const issuer = fetched.find((one) => one.ca && !one.checkIssued(one) && isFrom(certificate, one));
  if (!issuer) throw new Error(`Not the certificate of the issuer: ${address}`);
  return issuer;
}

/** Returns the certificates between the server's and an authority's. Throws if they do not lead to an authority. */
async function findLinks(place: Place, signal: AbortSignal): Promise<X509Certificate[]> {
  const { shown, address } = await askServer(place, signal);
  const trusted = authorities()
    .flatMap((text) => text.match(/-----BEGIN CERT[^-]+-----[^-]+-----END CERT[^-]+-----/g) ?? [])
    .map((text) => new X509Certificate(text));
  const found: X509Certificate[] = [];
  for (let last = shown; !trusted.some((authority) => isFrom(last, authority)); found.push(last)) {
    if (found.length === MOST_LINKS) throw new Error(`No known authority within ${MOST_LINKS} certificates`);
    last = await issuerOf(last, address, signal);
  }
  return found;
}

async function complete(place: Place): Promise<boolean> {
  try {
    const found = await findLinks(place, AbortSignal.timeout(LIMIT_MS));
    const fresh = found.filter((link) => !knownLinks.includes(link));
    if (fresh.length > 0) {
      HttpLog.warn('the server leaves out certificates', place, ...fresh.map(({ subject }) => subject));
      addLinks(fresh);
    }
    return found.length > 0;
  } catch (error) {
    HttpLog.warn('nothing leads from the server to an authority', place, errorJson(error));
    return false;
  }
}

const running = new Map<string, Promise<boolean>>();

/**
 * Fetches the certificates that a server leaves out, and remembers them. Returns whether it is worth connecting again.
 */
export async function completeChain(place: Place, signal?: AbortSignal): Promise<boolean> {
  const name = JSON.stringify(place);
  const work = running.get(name) ?? complete(place).finally(() => running.delete(name));
  running.set(name, work);
  const end = AbortSignal.any([AbortSignal.timeout(LIMIT_MS), ...(signal ? [signal] : [])]);
  return Promise.race([work, once(end, 'abort').then(() => false)]);
}
