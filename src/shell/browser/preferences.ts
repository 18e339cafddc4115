// What the browser can only be told through its profile.
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { get, set } from 'lodash-es';
import { writeWholeSync } from '../system/disk';
import type { Size } from '../types';
import { border } from '../windows/placement';

const ALLOW = { setting: 1 };

function read(file: string): object {
  try {
    return { ...(JSON.parse(readFileSync(file, 'utf8')) as object) };
  } catch {
    // A new profile; of a damaged file the browser would keep nothing either.
    return {};
  }
}

/** An outer place on the screen, and the part of the screen that was free for windows then. */
type Placed = Record<'left' | 'top' | 'right' | 'bottom' | `work_area_${'left' | 'top' | 'right' | 'bottom'}`, number>;

/** The browser opens a first window where the last one was. It stands in the middle at once. */
function center(placed: Placed, { width, height }: Size): void {
  const left = Math.round((placed.work_area_left + placed.work_area_right - width) / 2);
  const top = Math.round((placed.work_area_top + placed.work_area_bottom - height) / 2);
  const outer = { left, top, right: left + width + border.width, bottom: top + height + border.height };
  Object.assign(placed, outer, { maximized: false });
}

interface Wishes {
  ownDomains?: readonly string[];
  firstWindow?: Size;
}

/** While no browser has the profile. */
export function writePreferences(profile: string, { ownDomains = [], firstWindow }: Wishes): void {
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
  const places = get(preferences, 'browser.app_window_placement') as Record<string, Placed> | undefined;
  if (firstWindow) Object.values(places ?? {}).forEach((placed) => center(placed, firstWindow));
  mkdirSync(dirname(file), { recursive: true });
  writeWholeSync(file, JSON.stringify(preferences), { mode: 0o600, isFlushed: false });
}
