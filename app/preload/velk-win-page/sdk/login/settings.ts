// What differs from one deployment to the next.
import { sha256 } from '@noble/hashes/sha2.js';
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js';
import { hosts } from '../settings';

export const settings = {
  /** The school's name as the sign-in shows it. */
  schoolName: 'Korvani',
  passportHost: hosts.passport,
  /** The address of the present page is appended. */
  codeCheckPage: `https://${hosts.main}/session/codecheck?odpName=session&src=`,
  statHosts: hosts.signInStatistics,
  /** The passport decodes phone numbers with the same order of symbols. */
  phoneAlphabet: 'QmZ4tA-xKe9RbW1uHn6YfC_jLs3VdP8oGy0TiE5wNa2XkB7rMcUhDvJpFzSgOlIq=',
  /** The passport expects passwords in this form. It is the secure connection that protects them. */
  passwordTransform: (text: string): string => bytesToHex(sha256(utf8ToBytes(text))),
  puzzleCaptcha: {
    scriptUrl: `https://${hosts.static}/captcha/puzzle.js`,
    /** The global that the script defines. */
    constructorName: 'TencentCaptcha',
    appId: '2000000001',
  },
  /** The script that defines `capInit` and `capDestroy`. Empty if the pages bring that widget themselves. */
  ticketCaptchaUrl: '',
};
