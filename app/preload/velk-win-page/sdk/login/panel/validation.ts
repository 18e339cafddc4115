import { ToNumber } from '../core/utils';

export const isPhone = (text: string): boolean => /^\d{11}$/.test(ToNumber(text));

/** A copied phone number or code without what comes along with it: blanks, dashes, other words, the country's number. */
export const withoutAddition = (text: string): string =>
  ToNumber(text)
    .replace(/[^\da-z]/gi, '')
    .replace(/^(00)?86(?=\d{11}$)/, '');

export const isPasswordLong = (text: string, least = 6): boolean => text.length >= least && text.length <= 14;

/** What each field must hold before the submit button is enabled. */
export const fieldRules = {
  phone: isPhone,
  password: isPasswordLong,
  repeat: isPasswordLong,
  randToken: (text: string) => text.length === 4,
  checkInput: () => true,
};

/** Two kinds at least of letters, digits and symbols; no blank and no Chinese character. */
export const isStrong = (text: string): boolean =>
  isPasswordLong(text) && !/[\s\u4e00-\uffff]/.test(text) && !/^(\d+|[a-zA-Z]+|[^a-zA-Z\d]+)$/.test(text);

/** What a key writes counts before its place: on a French keyboard, for example, digits need Shift. */
export function passesPhoneFilter(
  { key, code, shiftKey, altKey, ctrlKey, metaKey }: KeyboardEvent,
  text: string,
): boolean {
  if (key === 'Backspace' || key === 'Tab') return true;
  if (text.length >= 11) return false;
  if (/^[\d０-９]$/.test(key)) return true;
  if (shiftKey || altKey) return false;
  if (ctrlKey || metaKey) return /^[a-z]$/i.test(key) || code.startsWith('Key');
  // The keys of an input method do not tell what they write.
  return /\d/.test(code) && !/^.$/u.test(key);
}
