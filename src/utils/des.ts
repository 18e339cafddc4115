import { createDecipheriv } from 'node:crypto';

/** Decrypts DES in ECB mode; ciphertext and plaintext are Base64. Longer keys count with their first 8 bytes. */
export function deCryptoDEC(content: string, key: string): string {
  const des = Buffer.alloc(8);
  Buffer.from(key, 'utf8').copy(des);
  // Node's library no longer offers single DES. Triple DES with the same key three times gives the same bytes.
  const decipher = createDecipheriv('des-ede3-ecb', Buffer.concat([des, des, des]), null);
  return Buffer.concat([decipher.update(content, 'base64'), decipher.final()]).toString('base64');
}
