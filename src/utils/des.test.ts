import { expect, it } from 'vitest';
import { deCryptoDEC } from './des';

// Ciphertexts made with another program's single DES.
it.each([
  ['Irr9KHhXtR8uatf3C9IYh+FO880vm7C/', 'QeptRvo', 'hello, 课件 package'],
  ['+QMWf/LUq2U=', '12345678 and more', 'x'],
])('decrypts %s', (content, key, text) => {
  expect(Buffer.from(deCryptoDEC(content, key), 'base64').toString()).toBe(text);
});

it('fails with the wrong key', () => {
  expect(() => deCryptoDEC('+QMWf/LUq2U=', '87654321')).toThrow();
});
