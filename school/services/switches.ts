import { formFields } from './form';
import type { Route } from './route';

/** Switches that are on for everybody, with their values. All others are off. */
const on: Readonly<Record<string, string>> = { PC_ZUZEVOZ_OPTIMIZE: '1', PC_OFFLINE_RESOURCES: '1' };

/** Which features a pupil's client has. */
export const switches: readonly Route[] = [
  {
    method: 'POST',
    path: '/pellamui/switch/match',
    answer(request) {
      const keys = JSON.parse(formFields(request).switchKeys ?? '[]') as string[];
      const entries = keys.map(
        (key) => [key, key in on ? { match: 1, val: on[key] } : { match: 0, val: '0' }] as const,
      );
      return { body: { errNo: 0, data: Object.fromEntries(entries) } };
    },
  },
];
