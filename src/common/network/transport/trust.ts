// Whom the client's own connections trust.
import type { X509Certificate } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { createSecureContext, getCACertificates, type SecureContext } from 'node:tls';
import { once } from 'lodash-es';
import { runtimeConfig } from '@/config/runtimeConfig';

/**
 * Returns the trusted certificates. Virus scanners and schools that open secure connections add their own authority to
 * the system's, which Node.js does not trust by itself. All are read only once, because this takes longer than a
 * connection.
 */
export const authorities = once((): readonly string[] => {
  const files = (runtimeConfig.trust ?? []).map((file) => readFileSync(file, 'utf8'));
  return [...new Set([...getCACertificates('default'), ...getCACertificates('system'), ...files])];
});

/** Certificates that an authority has issued for issuing others, and that some server does not show. */
const links: X509Certificate[] = [];

let options: { secureContext: SecureContext } | undefined;

/** Returns the options with which a secure connection checks the server's certificate. */
export const trusted = (): { secureContext: SecureContext } =>
  (options ??= { secureContext: createSecureContext({ ca: [...authorities(), ...links.map(String)] }) });

export const knownLinks: readonly X509Certificate[] = links;

/** From now on, servers need not show these certificates. An authority must have issued them, directly or not. */
export function addLinks(found: readonly X509Certificate[]): void {
  links.push(...found);
  options = undefined;
}
