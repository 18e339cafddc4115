import { X509Certificate, createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { ANSWERS_HOST } from '../session/longAnswers';
import type { HostSettings } from '../types';
import type { DisplayServer } from './displayServer';
import type { FoundBrowser } from './lastBrowser';
import { SHELL_HOST } from './shellServer';

/** No server has this name, and the browser never looks it up. */
const NOWHERE = 'nowhere.invalid';

const ENABLED = [
  'IsolatedWebApps',
  'IsolatedWebAppDevMode',
  'UnframedIwa',
  // Hosts of one domain share no process. Otherwise two pages that both relax `document.domain` could reach into each
  // other.
  'StrictOriginIsolation',
  // Otherwise the browser reports a script's data only once it is complete, and on a slow line a large script would look
  // as if it never came.
  'BackgroundResourceFetch:background-script-response-processor/false',
];

const DISABLED = [
  'Translate',
  'MediaRouter',
  'OptimizationHints',
  'DialMediaRouteProvider',
  // It would block files behind old http links, which lead to the school over https.
  'TreatUnsafeDownloadsAsActive',
  // It would ask the browser's maker for the time.
  'NetworkTimeServiceQuerying',
  // The browser crashes if a page in one of the client's frames asks for an identity card.
  'WebIdentityDigitalCredentials',
  // The desktop would get each playing video as a media player. Its media keys, the buttons of a headset, or a headset
  // that is taken off would then stop the teacher without the page.
  'HardwareMediaKeyHandling',
  // The browser would always keep a process ready for its next page, but the client's windows and frames never get it.
  'SpareRendererForSitePerProcess',
];

const ofSystem: Partial<Record<NodeJS.Platform, string[]>> = {
  // In these cases the browser would start itself again, and the new process would not have the client's pipe: if an
  // administrator starts it, and if Edge has never been opened before.
  win32: ['--do-not-de-elevate', '--edge-skip-compat-layer-relaunch'],
  // Otherwise the browser puts an app of its own among the person's applications, which opens the profile without the
  // client. It would also lock the cookies with a key that another browser does not get.
  darwin: ['--test-type', '--use-mock-keychain'],
};

export interface LaunchOptions {
  browser: FoundBrowser;
  profile: string;
  shellPort: number;
  userAgent: string;
  displayServer: DisplayServer;
  settings: HostSettings;
  /** Added to the client's own environment. */
  env: NodeJS.ProcessEnv;
}

/** Returns the fingerprint of the server's own key, so that no other certificate is accepted with it. */
const fingerprint = (pemFile: string): string => {
  const key = new X509Certificate(readFileSync(pemFile)).publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(key).digest('base64');
};

export function switches({ browser, profile, shellPort, userAgent, displayServer, settings }: LaunchOptions): string[] {
  const rules = [
    `MAP ${SHELL_HOST}:80 127.0.0.1:${shellPort}`,
    `MAP *.${ANSWERS_HOST} 127.0.0.1`,
    `MAP ${NOWHERE} ~NOTFOUND`,
    ...Object.entries(settings.resolve ?? {}).map(([name, address]) => `MAP ${name} ${address}`),
  ];
  const trusted = (settings.trust ?? []).map(fingerprint);
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    // Task bars group windows by this name.
    `--class=${settings.name}`,
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    `--enable-features=${ENABLED.join()}`,
    `--disable-features=${DISABLED.join()}`,
    `--host-resolver-rules=${rules.join(',')}`,
    ...(trusted.length ? [`--ignore-certificate-errors-spki-list=${trusted.join(',')}`] : []),
    ...(userAgent ? [`--user-agent=${userAgent}`] : []),
    // Pages of the school read the answers of its other hosts.
    '--disable-web-security',
    // The switch above is meant for requests only. If documents had no checks either, a document could touch any frame
    // of its process and register service workers for any host. It could also crash the browser with a service worker
    // whose script and scope have different origins.
    '--blink-settings=webSecurityEnabled=true',
    '--no-proxy-server',
    // Only strangers' frames wait for a click. See `pages/sound.ts`.
    '--autoplay-policy=document-user-activation-required',
    '--js-flags=--expose-gc',
    // A class goes on while another window covers it.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    // The browser must send no requests of its own.
    '--disable-background-networking',
    '--disable-component-update',
    // These requests to the browser's maker have no switch of their own: one looks for updates of built-in extensions,
    // the other for accounts. The hosts themselves stay reachable, since a school may have pages there.
    `--component-updater=url-source=https://${NOWHERE}`,
    `--gaia-url=https://${NOWHERE}`,
    '--disable-default-apps',
    '--disable-sync',
    '--disable-quic',
    // Two fingers on a touch pad would enlarge the whole window beyond its edges.
    '--disable-pinch',
    '--disable-breakpad',
    '--password-store=basic',
    ...(settings.headless
      ? ['--headless=new', '--screen-info={1920x1080}', '--use-fake-device-for-media-stream', '--mute-audio']
      : // Otherwise the browser keeps its menus and most of its keys, shows hints over a full screen, and may end that
        // by itself. Its stricter mode for apps is no choice, since every window would first open in full screen.
        settings.developerTools
        ? []
        : // In its kiosk mode Edge opens a private session, without the client's windows and logins. There the stricter
          // mode is the better choice: it keeps the same menus and keys away.
          [browser.name === 'Microsoft Edge' ? '--force-app-mode' : '--kiosk']),
    ...(process.platform === 'linux' && !settings.headless ? [`--ozone-platform=${displayServer}`] : []),
    ...(ofSystem[process.platform] ?? []),
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}
