import { expect, it } from 'vitest';
import { dateFormat } from './date';

const time = new Date(2026, 2, 5, 4, 7, 9);

it.each([
  [undefined, '2026-03-05 04:07:09'],
  ['{YYYY}-MM-DD-HHmmss', '{2026}-03-05-040709'],
  ['MMDDHHmmYYYY', '030504072026'],
])('writes %s', (format, text) => {
  expect(dateFormat(time, format)).toBe(text);
  expect(dateFormat(time.getTime(), format)).toBe(text);
});

it('treats 0 as a time, not as an absent value', () => {
  expect(dateFormat(0, 'YYYY')).toBe(String(new Date(0).getFullYear()));
});
