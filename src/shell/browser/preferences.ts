// What the browser can only be told through its profile.
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { set } from 'lodash-es';

const ALLOW = { setting: 1 };

function read(file: string): object {
  try {
    return { ...(JSON.parse(readFileSync(file, 'utf8')) as object) };
  } catch {
    // A new profile; of a damaged file the browser would keep nothing either.
    return {};
  }
}

/** While no browser has the profile. */
export function writePreferences(profile: string, ownDomains: readonly string[] = []): void {
  const file = join(profile, 'Default', 'Preferences');
  const preferences = read(file);
  // A view takes no cookie from another domain than its page's. The single sign-on needs that, among these alone.
  const pairs = ownDomains.flatMap((from) => ownDomains.map((page) => [`[*.]${from},[*.]${page}`, ALLOW] as const));
  set(preferences, 'profile.content_settings.exceptions.cookies', Object.fromEntries(pairs));
  // Nor is it the browser's business to keep a pupil's password.
  set(preferences, 'credentials_enable_service', false);
  // Old http links lead to the school over https, forms too, so nothing needs the browser's warning.
  set(preferences, 'profile.mixed_forms_warnings', false);
  // A window that was enlarged by mistake has its size again.
  set(preferences, 'partition.per_host_zoom_levels', {});
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.new`, JSON.stringify(preferences), { mode: 0o600 });
  renameSync(`${file}.new`, file);
}
