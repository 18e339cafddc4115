// Settings that the browser takes only from its profile.
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { get, mapValues, set } from 'lodash-es';
import { MAIL } from '../inBrowser/protocol';
import { writeWholeSync } from '../system/disk';
import type { Size } from '../types';
import { border } from '../windows/geometry';

const ALLOW = { setting: 1 };
const PLACES = 'browser.app_window_placement';

function read(file: string): object {
  try {
    return { ...(JSON.parse(readFileSync(file, 'utf8')) as object) };
  } catch {
    // The profile is new, or its file is damaged. The browser would ignore a damaged file as well.
    return {};
  }
}

/** The place of a window with its border, and the part of the screen that was free for windows then. */
type Placed = Record<'left' | 'top' | 'right' | 'bottom' | `work_area_${'left' | 'top' | 'right' | 'bottom'}`, number>;

/** Returns the place that the first window gets. The browser would open it where the last one was. */
function firstPlace(last: Placed | Record<never, never>, { width, height }: Size): object {
  // In a new profile, the first windows would open large in a corner, and then jump. Where the middle of the screen is
  // will be known only once they are there. Until then they are too small to be noticed.
  if (!('work_area_left' in last)) return { left: 0, top: 0, right: 1, bottom: 1, maximized: false };
  const left = Math.round((last.work_area_left + last.work_area_right - width) / 2);
  const top = Math.round((last.work_area_top + last.work_area_bottom - height) / 2);
  const outer = { left, top, right: left + width + border.width, bottom: top + height + border.height };
  return { ...last, ...outer, maximized: false };
}

/** The name under which the browser notes the place of the app's windows. It hashes the app's address twice. */
function placeOf(origin: string): string {
  const once = createHash('sha256').update(`${origin}/`).digest();
  const twice = createHash('sha256').update(once).digest('hex').slice(0, 32);
  return `_crx_${twice.replace(/./g, (digit) => 'abcdefghijklmnop'[parseInt(digit, 16)])}`;
}

interface Wishes {
  ownDomains?: readonly string[];
  firstWindow?: Size;
}

/** Call this only while no browser uses the profile. */
export function writePreferences(profile: string, origin: string, { ownDomains = [], firstWindow }: Wishes): void {
  const file = join(profile, 'Default', 'Preferences');
  const preferences = read(file);
  // By default a view accepts cookies only from the domain of its own page. The single sign-on needs them between the
  // school's domains, and only those are allowed.
  const pairs = ownDomains.flatMap((from) => ownDomains.map((page) => [`[*.]${from},[*.]${page}`, ALLOW] as const));
  set(preferences, 'profile.content_settings.exceptions.cookies', Object.fromEntries(pairs));
  // Without this, the browser would open the mail program for every frame that wants it, even without a click. Now it
  // loads this address instead, and the client decides.
  const mail = { protocol: 'mailto', url: `${MAIL}%s`, default: true, last_modified: '0' };
  set(preferences, 'custom_handlers', { enabled: true, registered_protocol_handlers: [mail] });
  // The browser must not offer to save a pupil's password.
  set(preferences, 'credentials_enable_service', false);
  // The browser would warn of forms with old http addresses, but those lead to the school over https.
  set(preferences, 'profile.mixed_forms_warnings', false);
  // If somebody has zoomed a page by mistake, it has its normal size again at the next start.
  set(preferences, 'partition.per_host_zoom_levels', {});
  if (firstWindow) {
    const places = get(preferences, PLACES, { [placeOf(origin)]: {} }) as Record<string, Placed | Record<never, never>>;
    set(
      preferences,
      PLACES,
      mapValues(places, (last) => firstPlace(last, firstWindow)),
    );
  }
  mkdirSync(dirname(file), { recursive: true });
  writeWholeSync(file, JSON.stringify(preferences), { mode: 0o600, isFlushed: false });
}
