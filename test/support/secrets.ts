// Marked secrets: values that a test hands to the client, and a search for them wherever they must not turn up.
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { inflateRawSync } from 'node:zlib';

const mark = (kind: string): string => `${kind}${randomBytes(12).toString('hex')}`;

/** New for each test process, so that no other run's files answer for this one. */
export const secrets = { cookie: mark('cookie'), token: mark('token'), password: mark('password') } as const;

/** How a text may look inside Base64, at each of the three positions where it can begin. */
const inBase64 = (text: string): string[] =>
  [0, 1, 2].map((shift) => {
    const encoded = Buffer.from('\0'.repeat(shift) + text).toString('base64');
    return encoded.slice(shift === 0 ? 0 : 4, -4);
  });

const forms: { kind: string; text: string }[] = [];

/** From now on this value is a secret, too. */
export function keepSecret(kind: string, value: string): void {
  for (const text of [value, Buffer.from(value).toString('hex'), ...inBase64(value)]) forms.push({ kind, text });
}

for (const [kind, value] of Object.entries(secrets)) keepSecret(kind, value);

function* positions(bytes: Buffer, signature: string): Generator<number> {
  for (let at = bytes.indexOf(signature, 0, 'latin1'); at >= 0; at = bytes.indexOf(signature, at + 1, 'latin1'))
    yield at;
}

/** Where the packed data of a gzip stream begins: behind its head and the name that it may have. */
const gzipStart = (bytes: Buffer, at: number): number => (bytes[at + 3] & 8 ? bytes.indexOf(0, at + 10) + 1 : at + 10);

const zipStart = (bytes: Buffer, at: number): number =>
  at + 30 + bytes.readUInt16LE(at + 26) + bytes.readUInt16LE(at + 28);

/** What is packed in the bytes: gzip streams and the entries of zip archives, inside an upload form too. */
function packedIn(bytes: Buffer): Buffer[] {
  const starts = [
    ...[...positions(bytes, '\x1f\x8b\x08')].map((at) => gzipStart(bytes, at)),
    ...[...positions(bytes, 'PK\x03\x04')].filter((at) => at + 30 <= bytes.length).map((at) => zipStart(bytes, at)),
  ];
  return starts.flatMap((start) => {
    try {
      return [inflateRawSync(bytes.subarray(start))];
    } catch {
      // Bytes that only look like the beginning of something packed.
      return [];
    }
  });
}

/** The kinds of marked secrets that the bytes hold, packed ones included. */
export function secretsIn(content: string | Buffer): string[] {
  const bytes = Buffer.from(content as Buffer);
  const here = forms.filter(({ text }) => bytes.includes(text)).map(({ kind }) => kind);
  return [...new Set([...here, ...packedIn(bytes).flatMap(secretsIn)])];
}

interface Sent {
  url: string;
  headers: object;
  body: Buffer;
}

/** The same for a request that a server has got. */
export const secretsInRequest = ({ url, headers, body }: Sent): string[] => [
  ...new Set([...secretsIn(decodeURIComponent(url)), ...secretsIn(JSON.stringify(headers)), ...secretsIn(body)]),
];

/** Files below a folder that hold marked secrets, each with what it holds. */
export function secretsBelow(folder: string): Record<string, string[]> {
  const paths = readdirSync(folder, { recursive: true }).map(String);
  const files = paths.filter((path) => statSync(join(folder, path)).isFile());
  const found = files.map((path) => [path, secretsIn(readFileSync(join(folder, path)))] as const);
  return Object.fromEntries(found.filter(([, kinds]) => kinds.length > 0));
}
