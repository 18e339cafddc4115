import { createDecipheriv, type Decipheriv } from 'node:crypto';

/** DES in ECB mode. Of a longer key, the first 8 bytes count; a shorter one is filled with zeros. */
export function desDecipher(key: string): Decipheriv {
  const des = Buffer.alloc(8);
  Buffer.from(key, 'utf8').copy(des);
  // Node's library no longer offers single DES. Triple DES with the same key three times gives the same bytes.
  return createDecipheriv('des-ede3-ecb', Buffer.concat([des, des, des]), null);
}

/** Both texts are in Base64. @offered */
export function deCryptoDEC(content: string, key: string): string {
  const decipher = desDecipher(key);
  return Buffer.concat([decipher.update(content, 'base64'), decipher.final()]).toString('base64');
}
