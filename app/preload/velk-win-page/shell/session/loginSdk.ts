// The login SDK as this application sets it up.
import { ref } from 'vue';
import type { PanelCore, SdkConfig } from '../../sdk/login';
import { settings } from '../settings';
import { homeAppStore } from '../store';

declare global {
  interface Window {
    /** The core of the panel that the overlay has built last. */
    loginSDK?: PanelCore;
  }
}

/** Whether the overlay is shown. */
export const showLogin = ref(false);

export function passportBase({ protocol, host, hostname, origin }: Location | URL = location): string {
  if (hostname.includes(settings.testHostMarker)) return `${protocol}//${settings.testPassportHost}`;
  // Not `isSchoolAddress`: the bare domain has no first name that "passport" could replace.
  const isOfSchool = settings.schoolDomains.some((domain) => hostname.endsWith(`.${domain}`));
  return isOfSchool ? `${protocol}//${host.replace(/^[^.]+/, 'passport')}` : origin;
}

export const sdkConfig = (): SdkConfig => ({
  appId: 'velkinora',
  os: homeAppStore.getters.osType,
  baseUrl: passportBase(),
});

/** Events of the SDK that are only noted in the log. */
export const loggedEvents = ['checkAccount', 'uploadCode', 'updateMessage', 'error', 'resetPassword'] as const;
