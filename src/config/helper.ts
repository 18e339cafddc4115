import { host } from '@/shell';
import { dateFormat } from '@/utils/date';
import { errorJson } from '@/utils/errors';
import { print } from '@/utils/print';
import { TIPS } from '@/utils/constants';
import { CORE_DOMAIN } from './coreConfig';
import { ModuleName } from './moduleName';
import type { RuntimeConfig } from './runtimeTypes';

/** Names this run in log uploads. The braces must stay, because the receiving side looks for them. */
export const logId = dateFormat(Date.now() - process.uptime() * 1000, '{YYYY}-MM-DD-HHmmss');

/** Returns the user agent of all requests. It names the same platform on every system. */
export function makeUserAgent({ appVersionCode, appVersion, appId }: RuntimeConfig): string {
  return (
    `Mozilla/5.0 (Windows NT 6.1; WOW64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${host.app.engineVersion}` +
    ` Safari/537.36 s_kyform_vc/${appVersionCode} s_kyform_vcname/${appVersion} appId/${appId}`
  );
}

/**
 * Sets the marker cookies of the test environment once the host is ready. Returns the query fragment for the
 * before-class page.
 */
export function handleTipsValue({ appHost, tips }: RuntimeConfig): string {
  try {
    const others = tips ? CORE_DOMAIN.filter((origin) => origin !== appHost) : [];
    void host.app
      .whenReady()
      .then(() => Promise.all([setMarker(appHost, String(tips)), ...others.map((origin) => setMarker(origin, '1'))]))
      .catch((error: unknown) => report('set cookie error', error));
    return tips ? `&${TIPS}=${String(tips)}` : '';
  } catch (error) {
    report('handleTipsValue error', error);
    return '';
  }
}

async function setMarker(url: string, value: string): Promise<void> {
  try {
    // Addresses of test hosts have a port, which a cookie's domain must not have.
    await host.session.cookies.set({ url, domain: new URL(url).hostname, name: TIPS, value });
  } catch (error) {
    report('set cookie error', error);
  }
}

const report = (text: string, error: unknown): void => print(ModuleName.APPInit, 'ERROR', text, errorJson(error));
