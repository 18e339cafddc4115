// Secret values that a test gives to the client, and a search for them in places where they must not appear.
import { randomBytes } from 'node:crypto';
import { readdirSync, readFileSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { inflateRawSync } from 'node:zlib';

const mark = (kind: string): string => `${kind}${randomBytes(12).toString('hex')}`;

/** These are new for each test process, so that files of other runs cannot contain them. */
export const secrets = { cookie: mark('cookie'), token: mark('token'), password: mark('password') } as const;

/** How a text can look inside Base64. That depends on which of three positions it begins at. */
const inBase64 = (text: string): string[] =>
  [0, 1, 2].map((shift) => {
    const encoded = Buffer.from('\0'.repeat(shift) + text).toString('base64');
    return encoded.slice(shift === 0 ? 0 : 4, -4);
  });

const forms: { kind: string; text: string }[] = [];

/** From now on, the search also looks for this value. */
export function keepSecret(kind: string, value: string): void {
  for (const text of [value, Buffer.from(value).toString('hex'), ...inBase64(value)]) forms.push({ kind, text });
}

for (const [kind, value] of Object.entries(secrets)) keepSecret(kind, value);

function* positions(bytes: Buffer, signature: string): Generator<number> {
  for (let at = bytes.indexOf(signature, 0, 'latin1'); at >= 0; at = bytes.indexOf(signature, at + 1, 'latin1'))
    yield at;
}

/** Where the compressed data of a gzip stream begins: after the header and the file name, if there is one. */
const gzipStart = (bytes: Buffer, at: number): number => (bytes[at + 3] & 8 ? bytes.indexOf(0, at + 10) + 1 : at + 10);

const zipStart = (bytes: Buffer, at: number): number =>
  at + 30 + bytes.readUInt16LE(at + 26) + bytes.readUInt16LE(at + 28);

/** Unpacks all gzip streams and entries of zip archives in the bytes, even inside an upload form. */
function packedIn(bytes: Buffer): Buffer[] {
  const starts = [
    ...[...positions(bytes, '\x1f\x8b\x08')].map((at) => gzipStart(bytes, at)),
    ...[...positions(bytes, 'PK\x03\x04')].filter((at) => at + 30 <= bytes.length).map((at) => zipStart(bytes, at)),
  ];
  return starts.flatMap((start) => {
    try {
      return [inflateRawSync(bytes.subarray(start))];
    } catch {
      // These bytes only look like the beginning of compressed data.
      return [];
    }
  });
}

/** The kinds of secrets that the bytes contain, compressed data included. */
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

/** The same for a request that a server has received. */
export const secretsInRequest = ({ url, headers, body }: Sent): string[] => [
  ...new Set([...secretsIn(decodeURIComponent(url)), ...secretsIn(JSON.stringify(headers)), ...secretsIn(body)]),
];

/** The files below a folder that contain secrets, each with the kinds that it contains. */
export function secretsBelow(folder: string): Record<string, string[]> {
  const paths = readdirSync(folder, { recursive: true }).map(String);
  const files = paths.filter((path) => statSync(join(folder, path)).isFile());
  const found = files.map((path) => [path, secretsIn(readFileSync(join(folder, path)))] as const);
  return Object.fromEntries(found.filter(([, kinds]) => kinds.length > 0));
}
