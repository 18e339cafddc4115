/*
 * Feeds made-up Windows and Linux systems to the functions, so the results do not depend on the
 * machine that runs the tests.
 */
import { expect, it } from 'vitest';
import { osVersionOf, systemFlags } from './platform';

const windows = (release: string) => ({ type: 'Windows_NT', platform: 'win32', release });

// Release 4.10 matches no known beginning, so the name carries the release itself.
it.each([
  ['10.0.22631', 'win11'],
  ['10.0.19045', 'win10'],
  ['6.3.9600', 'win8'],
  ['6.1.7601', 'win7'],
  ['6.0.6002', 'winVista'],
  ['5.1.2600', 'winXP'],
  ['4.10', 'win4.10'],
])('Windows %s is %s', (release, name) => {
  expect(osVersionOf(windows(release))).toBe(name);
});

it('takes releases for Windows versions on Windows only', () => {
  // This kernel release begins with 6.1, just like Windows 7.
  const linux = { type: 'Linux', platform: 'linux', release: '6.1.0-18-amd64' };
  expect(osVersionOf(linux)).toBe('unknown');
  expect(Object.values(systemFlags(linux))).not.toContain(true);
  expect(systemFlags(windows('10.0.22631'))).toMatchObject({ isWin10: true, isWin11: true, isMac: false });
});
