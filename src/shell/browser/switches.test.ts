import { expect, test, vi } from 'vitest';
import { type LaunchOptions, switches } from './switches';

const usual: LaunchOptions = {
  browser: { path: '', name: 'Google Chrome', version: '156.0.0.0', isSnap: false },
  ...{ profile: '', shellPort: 1, userAgent: '', displayServer: 'wayland', env: {} },
  settings: { name: 'school', title: '', headless: false },
};
const { settings, browser } = usual;

/** Switches without which the client does not open, or shows or leaves what it must not. */
const special = [
  ...['--kiosk', '--force-app-mode', '--headless=new', '--ozone-platform=wayland', '--no-sandbox', '--test-type'],
  ...['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch', '--use-mock-keychain'],
];
const ofWindows = ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'];

test.each<[system: string, user: number | undefined, change: Partial<LaunchOptions>, expected: string[]]>([
  ['linux', 1000, {}, ['--kiosk', '--ozone-platform=wayland']],
  ['linux', 0, {}, ['--kiosk', '--ozone-platform=wayland', '--no-sandbox', '--test-type']],
  ['linux', 1000, { settings: { ...settings, headless: true } }, ['--headless=new']],
  ['linux', 1000, { settings: { ...settings, developerTools: true } }, ['--ozone-platform=wayland']],
  ['win32', undefined, {}, ['--kiosk', ...ofWindows]],
  ['win32', undefined, { browser: { ...browser, name: 'Microsoft Edge' } }, ['--force-app-mode', ...ofWindows]],
  ['darwin', 501, {}, ['--kiosk', '--test-type', '--use-mock-keychain']],
])('on %s, user %s starts the browser with the switches that it needs there', (system, user, change, expected) => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue(system as NodeJS.Platform);
  vi.spyOn(process, 'getuid').mockReturnValue(user as number);
  const given = switches({ ...usual, ...change });
  expect(special.filter((one) => given.includes(one)).sort()).toEqual(expected.sort());
});
