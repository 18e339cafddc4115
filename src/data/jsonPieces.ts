// Encodes the store's values. Encoding hundreds of lessons takes ten times as long as writing them, so each lesson is
// encoded again only after it has changed.

/** How deep the lessons lie below their member of the store: first by user, then by lesson. */
const DEPTH = 2;

/** Not `Buffer.from`: it puts short texts into shared blocks of memory, and each text would keep its whole block. */
const encoder = new TextEncoder();
export const encode = (text: string): Uint8Array => encoder.encode(text);

/** The JSON of frozen values. */
const encoded = new WeakMap<object, Uint8Array>();

function whole(value: unknown): Uint8Array {
  if (typeof value !== 'object' || value === null) return encode(JSON.stringify(value));
  const known = encoded.get(value) ?? encode(JSON.stringify(value));
  encoded.set(value, known);
  return known;
}

/** Returns the JSON of a frozen value, in pieces. */
export function jsonPieces(value: unknown, depth = DEPTH): Uint8Array[] {
  if (depth === 0 || typeof value !== 'object' || value === null || Array.isArray(value)) return [whole(value)];
  const members = Object.entries(value).flatMap(([name, member], index) => [
    encode(`${index > 0 ? ',' : ''}${JSON.stringify(name)}:`),
    ...jsonPieces(member, depth - 1),
  ]);
  return [encode('{'), ...members, encode('}')];
}
