// Checks the code signature in a Windows program against the known keys of the publisher. It needs no certificate
// authority, and it works on every system.
import { createHash, type KeyObject, verify } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { type AsnType, Constructed, fromBER, ObjectIdentifier, OctetString } from 'asn1js';
import { memoize } from 'lodash-es';

/** The accepted digests. Older ones can be forged. */
const digests: Partial<Record<string, string>> = {
  '2.16.840.1.101.3.4.2.1': 'sha256',
  '2.16.840.1.101.3.4.2.2': 'sha384',
  '2.16.840.1.101.3.4.2.3': 'sha512',
};
const MESSAGE_DIGEST = '1.2.840.113549.1.9.4';
const CODE_SIGNATURE = '1.3.6.1.4.1.311.2.1.4';
const FURTHER_SIGNATURE = '1.3.6.1.4.1.311.2.4.1';

const MOST_HEADER = 4096;
const MOST_SIGNATURE = 2 ** 20;

function must(holds: unknown, otherwise: string): asserts holds {
  if (!holds) throw new Error(otherwise);
}

type Range = [start: number, end: number];

/**
 * Returns the signature and the parts of the file that it covers. It covers everything except itself, the header's
 * pointer to it, and the header's checksum.
 */
async function readProgram(path: string): Promise<{ signature: Buffer; covered: Range[] }> {
  const file = await open(path);
  try {
    const read = async (start: number, length: number): Promise<Buffer> => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start);
      return buffer.subarray(0, bytesRead);
    };
    const head = await read(0, MOST_HEADER);
    must(head.toString('latin1', 0, 2) === 'MZ', 'it is no program');
    const optionalHeader = head.readUInt32LE(60) + 24;
    const checksum = optionalHeader + 64;
    const pointer = optionalHeader + (head.readUInt16LE(optionalHeader) === 0x20b ? 144 : 128);
    const [start, length] = [head.readUInt32LE(pointer), head.readUInt32LE(pointer + 4)];
    must(length > 0 && length < MOST_SIGNATURE && start > pointer + 8, 'it is not signed');
    must(start + length === (await file.stat()).size, 'its signature is not its end');
    const covered: Range[] = [
      [0, checksum],
      [checksum + 4, pointer],
      [pointer + 8, start],
    ];
    return { signature: await read(start + 8, length - 8), covered };
  } finally {
    await file.close();
  }
}

const membersOf = (node: AsnType | undefined): AsnType[] => (node instanceof Constructed ? node.valueBlock.value : []);

/** Goes down the tree: each place is the index of a child. A negative index counts from the end. */
function at(node: AsnType, ...places: number[]): AsnType {
  const found = places.reduce<AsnType | undefined>((parent, place) => membersOf(parent).at(place), node);
  must(found, 'its signature is damaged');
  return found;
}

const idOf = (node: AsnType): string => (node instanceof ObjectIdentifier ? node.getValue() : '');
const bytesOf = (node: AsnType): Buffer => Buffer.from(node instanceof OctetString ? node.valueBlock.valueHexView : []);

const valuesOf = (attributes: AsnType | undefined, id: string): AsnType[] =>
  membersOf(attributes).flatMap((one) => (idOf(at(one, 0)) === id ? membersOf(at(one, 1)) : []));

function digestName(algorithm: AsnType): string {
  const name = digests[idOf(at(algorithm, 0))];
  must(name, 'its signature is of a weak kind');
  return name;
}

async function digestOf(path: string, ranges: readonly Range[], name: string): Promise<Buffer> {
  const hash = createHash(name);
  for (const [start, end] of ranges) {
    for await (const chunk of createReadStream(path, { start, end: end - 1 })) hash.update(chunk as Buffer);
  }
  return hash.digest();
}

/** `digestOfProgram` reads the whole file, so it is called only after the key has been checked. */
async function checkOne(
  signature: AsnType,
  keys: readonly KeyObject[],
  digestOfProgram: (name: string) => Promise<Buffer>,
): Promise<void> {
  const signedData = at(signature, 1, 0);
  must(idOf(at(signedData, 2, 0)) === CODE_SIGNATURE, 'its signature is not that of a program');

  // The key signs the attributes. They contain the digest of the statement, which contains the digest of the program.
  const [statement, signer] = [at(signedData, 2, 1, 0), at(signedData, -1, 0)];
  const [name, attributes] = [digestName(at(signer, 2)), at(signer, 3)];
  // The attributes were signed with the tag of a set as their first byte, but here they have another tag.
  const signed = Buffer.from(attributes.valueBeforeDecodeView).fill(0x31, 0, 1);
  const isPublishers = keys.some((key) => verify(name, signed, key, bytesOf(at(signer, 5))));
  must(isPublishers, 'it is not signed by the publisher');

  const [stated] = valuesOf(attributes, MESSAGE_DIGEST);
  const ofStatement = createHash(name).update(statement.valueBlock.valueBeforeDecodeView).digest();
  must(stated && bytesOf(stated).equals(ofStatement), 'its signature was changed');

  const ofProgram = await digestOfProgram(digestName(at(statement, 1, 0)));
  must(bytesOf(at(statement, 1, 1)).equals(ofProgram), 'it was changed after it was signed');
}

/** Throws an error with the reason, unless one of the keys has signed exactly this program. */
export async function checkAuthenticode(path: string, keys: readonly KeyObject[]): Promise<void> {
  const { signature, covered } = await readProgram(path);
  const { result, offset } = fromBER(signature);
  const filling = signature.subarray(offset);
  must(offset > 0 && filling.length < 8 && filling.every((byte) => byte === 0), 'its signature is damaged');

  // A program that also runs on old systems has a weak signature for them. Its attributes contain a strong signature.
  const further = valuesOf(membersOf(at(result, 1, 0, -1, 0)).at(6), FURTHER_SIGNATURE);
  const digestOfProgram = memoize((name: string) => digestOf(path, covered, name));
  await Promise.any([result, ...further].map((one) => checkOne(one, keys, digestOfProgram))).catch(
    ({ errors }: { errors: Error[] }) => must(false, errors.map(({ message }) => message).join('; ')),
  );
}
