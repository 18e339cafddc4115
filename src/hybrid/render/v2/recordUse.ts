import type { RoomValues } from './ZI2Dodeve';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import type { KCefClient } from '../v1/KCefClient';
import type { PageObjects } from './pageObjects';

declare global {
  interface Window {
    /** What of the first generation the page has used: 1 under each name. */
    kcef_actions?: Record<string, 1>;
  }
}

/** The first generation as it is, but no page can change it, and the school learns what is still used of it. */
export function recordUse(api: KCefClient, client: PageMessenger, { markPoint }: PageObjects['invoke']): KCefClient {
  const { MONITORING_MARK } = client.values as unknown as RoomValues;
  const used: Record<string, 1> = (window.kcef_actions = {});
  return new Proxy(api, {
    get(target, property) {
      const name = String(property);
      write('[kcef get: parentbv]', name);
      if (!Object.hasOwn(used, name)) {
        used[name] = 1;
        // The school knows it by this spelling.
        void markPoint(MONITORING_MARK, { poin: 'test', data: { bus_kcef_action_name: name, type: 'parentbv' } });
      }
      return Reflect.get(target, property) as unknown;
    },
    set(_target, property, value) {
      write('[kcef set: parentbv]', String(property), value);
      return false;
    },
  });
}
