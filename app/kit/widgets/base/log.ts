// Tells the school's statistics what the pupil does, by requesting a picture whose address carries the event.
import { isPlainObject } from 'lodash-es';
import { storedRecord } from '@kit/playback/storage';
import { settings } from '../settings';
import { define } from './registry';

/** The pupil's id for records. Pages that have not stored one use the id of the signed-in account. */
export function pupilId(): string | null {
  const known = localStorage.getItem('krv_uid');
  if (known !== null) return known;
  const { uid } = storedRecord('win_student_userInfo');
  return typeof uid === 'string' || typeof uid === 'number' ? String(uid) : null;
}

const environment = /^(qa)?test/.test(location.host) ? 'TEST_ENV' : 'PROD_ENV';
export const LOG_URL = `//${settings.logHost}/napi/stat/addnoticev1?envCaller=${environment}`;

function encoded(value: unknown): string | undefined {
  if (value instanceof Date) return String(value.getTime());
  const isPlain = ['string', 'number', 'boolean'].includes(typeof value);
  return isPlain ? encodeURIComponent(value as string | number | boolean) : undefined;
}

/** The event's own fields override common fields of the same name. */
export function send(event: Record<string, unknown>): void {
  if (!isPlainObject(event)) return;
  const fields = {
    type: 'custom',
    source: 'stuwin',
    uid: pupilId() ?? '',
    cuid: localStorage.getItem('stuwin_cuid'),
    vc: localStorage.getItem('vsCode'),
    vcname: localStorage.getItem('versionName'),
    ...event,
  };
  const pairs = Object.entries(fields).map(([name, value]) => [name, encoded(value)] as const);
  const query = pairs.filter(([, value]) => value !== undefined).map((pair) => `&${pair.join('=')}`);
  new Image().src = LOG_URL + query.join('');
}

define('win-common:widget/common/log/log', () => ({ send }));
