// The demo school's key and certificate. They are made on first use, and kept in a folder that is never committed.
import { randomUUID, X509Certificate } from 'node:crypto';
import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { namePatterns } from './names';

export interface Identity {
  /** Private key and certificate, PEM. */
  secret: string;
  /** Only the certificate, PEM, for clients that are to trust it. */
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
      // Not an authority: clients that trust it trust only this server, not other certificates signed with its key.
      { name: 'basicConstraints', cA: false, critical: true },
      { name: 'keyUsage', digitalSignature: true, critical: true },
      { name: 'extKeyUsage', serverAuth: true },
      { name: 'subjectAltName', altNames: namePatterns.map((value) => ({ type: 2 as const, value })) },
    ],
  });
  return `${made.private.trim()}\n${made.cert.trim()}\n`;
}

/** Returns the identity in the folder. If there is none that is still valid, a new one is made. */
export async function schoolIdentity(folder: string): Promise<Identity> {
  const file = join(folder, 'identity.pem');
  const kept = await readFile(file, 'utf8').catch(() => null);
  const identity = kept && read(kept);
  if (identity) return identity;

  const secret = await make();
  await mkdir(folder, { recursive: true });
  // Other schools may start at the same moment, and must never read half a file.
  const fresh = `${file}.${randomUUID()}`;
  await writeFile(fresh, secret, { mode: 0o600, flush: true });
  await rename(fresh, file);
  return { secret, certificate: new X509Certificate(secret).toString() };
}
