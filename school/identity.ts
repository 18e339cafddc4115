// The demo school's key and certificate: made on first use, kept in a folder that is never committed.
import { X509Certificate } from 'node:crypto';
import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import writeFileAtomic from 'write-file-atomic';
import { namePatterns } from './names';

export interface Identity {
  /** Private key and certificate, PEM. */
  secret: string;
  /** The certificate alone, PEM, for those who are to trust it. */
  certificate: string;
}

const day = 24 * 3600 * 1000;

function read(secret: string): Identity | null {
  const certificate = new X509Certificate(secret);
  const holds = certificate.subjectAltName?.split(', ').map((name) => name.replace(/^DNS:/, ''));
  const isCurrent = Date.parse(certificate.validTo) > Date.now() + day;
  return isCurrent && namePatterns.every((name) => holds?.includes(name))
    ? { secret, certificate: certificate.toString() }
    : null;
}

async function make(): Promise<string> {
  const { generate } = await import('selfsigned');
  const made = await generate([{ name: 'commonName', value: 'Demo school' }], {
    keyType: 'ec',
    algorithm: 'sha256',
    notBeforeDate: new Date(Date.now() - day),
    notAfterDate: new Date(Date.now() + 365 * day),
    extensions: [
      // No authority: whoever trusts it trusts this one server, not what its key could sign.
      { name: 'basicConstraints', cA: false, critical: true },
      { name: 'keyUsage', digitalSignature: true, critical: true },
      { name: 'extKeyUsage', serverAuth: true },
      { name: 'subjectAltName', altNames: namePatterns.map((value) => ({ type: 2 as const, value })) },
    ],
  });
  return `${made.private.trim()}\n${made.cert.trim()}\n`;
}

/** The identity kept in the folder, made afresh when there is none that still serves. */
export async function schoolIdentity(folder: string): Promise<Identity> {
  const file = join(folder, 'identity.pem');
  const kept = await readFile(file, 'utf8').catch(() => null);
  const identity = kept && read(kept);
  if (identity) return identity;

  const secret = await make();
  await mkdir(folder, { recursive: true });
  // Whole or not at all: other schools may start at this moment.
  await writeFileAtomic(file, secret, { mode: 0o600 });
  return { secret, certificate: new X509Certificate(secret).toString() };
}
