import type { RoomValues } from './ZI2Dodeve';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import type { KCefClient } from '../v1/KCefClient';
import type { PageObjects } from './pageObjects';

declare global {
  interface Window {
    /** The members of the first generation that the page has used, each with the value 1. */
    kcef_actions?: Record<string, 1>;
  }
}

/** Makes the first generation read-only for pages, and tells the school which parts of it are still used. */
export function recordUse(api: KCefClient, client: PageMessenger, { markPoint }: PageObjects['invoke']): KCefClient {
  const { MONITORING_MARK } = client.values as unknown as RoomValues;
  const used: Record<string, 1> = (window.kcef_actions = {});
  return new Proxy(api, {
    get(target, property) {
      const name = String(property);
      write('[kcef get: parentbv]', name);
      if (!Object.hasOwn(used, name)) {
        used[name] = 1;
        // The school expects this spelling.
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
