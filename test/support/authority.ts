// Issues certificates as an authority does, so that a chain can be longer than a single certificate.
import {
  AuthorityInfoAccessExtension,
  AuthorityKeyIdentifierExtension,
  BasicConstraintsExtension,
  PemConverter,
  SubjectAlternativeNameExtension,
  SubjectKeyIdentifierExtension,
  type X509Certificate,
  X509CertificateGenerator,
} from '@peculiar/x509';

const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };

export interface Issued {
  certificate: X509Certificate;
  keys: CryptoKeyPair;
  /** The private key, PEM. */
  key: string;
  keyId?: string;
}

interface Choice {
  /** Without an issuer, the certificate is signed with its own key. */
  by?: Issued;
  /** Where the certificate says that its issuer's can be fetched. */
  issuerAt?: string;
  mayIssue?: boolean;
  notAfter?: Date;
  /** The certificate gets these keys, perhaps those of another one. */
  keys?: CryptoKeyPair;
  /** What the certificate calls its key, in hexadecimal digits. Those that it issues name their issuer's key so. */
  keyId?: string;
}

/** Issues a certificate for a host, or for another authority. */
export async function issue(name: string, choice: Choice = {}): Promise<Issued> {
  const { by, issuerAt, mayIssue = false, notAfter, keyId } = choice;
  const keys = choice.keys ?? (await crypto.subtle.generateKey(algorithm, true, ['sign', 'verify']));
  const subject = `CN=${name}`;
  const certificate = await X509CertificateGenerator.create({
    subject,
    issuer: by?.certificate.subject ?? subject,
    publicKey: keys.publicKey,
    signingKey: (by?.keys ?? keys).privateKey,
    signingAlgorithm: algorithm,
    ...(notAfter && { notBefore: new Date(0), notAfter }),
    extensions: [
      new BasicConstraintsExtension(mayIssue, undefined, true),
      ...(mayIssue ? [] : [new SubjectAlternativeNameExtension([{ type: 'dns', value: name }])]),
      ...(issuerAt ? [new AuthorityInfoAccessExtension({ caIssuers: issuerAt })] : []),
      ...(keyId ? [new SubjectKeyIdentifierExtension(keyId)] : []),
      ...(by?.keyId ? [new AuthorityKeyIdentifierExtension(by.keyId)] : []),
    ],
  });
  const key = PemConverter.encode(await crypto.subtle.exportKey('pkcs8', keys.privateKey), 'PRIVATE KEY');
  return { certificate, keys, key, keyId };
}
