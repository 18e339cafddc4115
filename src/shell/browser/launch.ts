import { spawn } from 'node:child_process';
import { X509Certificate, createHash } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import { removalSync } from '../system/disk';
import type { AppEvents, HostSettings } from '../types';
import type { DisplayServer } from './displayServer';
import { isForeign } from './earlier';
import type { FoundBrowser } from './lastBrowser';
import { guard } from './guard';
import { withoutIcons } from './icons';
import { ANSWERS_WITHIN_MS, HANGS_AFTER_MS } from './patience';
import type { Pipe } from './pipe';
import { SHELL_HOST } from './shellServer';

/** No server has this name, and the browser never looks it up. */
const NOWHERE = 'nowhere.invalid';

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

function switches({ browser, profile, shellPort, userAgent, displayServer, settings }: LaunchOptions): string[] {
  const rules = [
    `MAP ${SHELL_HOST}:80 127.0.0.1:${shellPort}`,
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
    // With StrictOriginIsolation hosts of one domain share no process. Otherwise two pages that both relax
    // `document.domain` could reach into each other.
    // Without the last entry the browser reports a script's data only once it is complete, and on a slow line a large
    // script would look as if it never came.
    `--enable-features=${[
      ...['IsolatedWebApps', 'IsolatedWebAppDevMode', 'UnframedIwa', 'StrictOriginIsolation'],
      'BackgroundResourceFetch:background-script-response-processor/false',
    ].join()}`,
    // TreatUnsafeDownloadsAsActive would block files behind old http links, which lead to the school over https.
    // NetworkTimeServiceQuerying would ask the browser's maker for the time.
    `--disable-features=${[
      ...['Translate', 'MediaRouter', 'OptimizationHints', 'DialMediaRouteProvider', 'TreatUnsafeDownloadsAsActive'],
      'NetworkTimeServiceQuerying',
    ].join()}`,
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
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

type LostHelper = AppEvents['child-gone'][0];

/** The exit codes after SIGINT, SIGKILL and SIGTERM. */
const KILLED = [2, 9, 15];

/**
 * Returns the helper process whose loss this line of the browser's error output reports. The browser's protocol reports
 * only lost pages, and no other helpers.
 */
function lostHelper(line: string): LostHelper | undefined {
  const [, status] = /\] GPU process exited unexpectedly: exit_code=(-?\d+)/.exec(line) ?? [];
  if (status) {
    const exitCode = Number(status);
    return { type: 'gpu', name: '', reason: KILLED.includes(exitCode) ? 'killed' : 'crashed', exitCode };
  }
  if (!line.includes('] Network service crashed')) return undefined;
  return { type: 'utility', name: 'Network Service', reason: 'crashed', exitCode: -1 };
}

export interface Browser {
  /** Resolves when the browser's process ends, with its exit code, or with null if a signal has ended it. */
  ended: Promise<number | null>;
  /** Asks the browser to save its data and to end, and kills it if it hangs. */
  close(): Promise<void>;
  kill(): Promise<unknown>;
  /** Whether a policy keeps the client from driving the browser, which then runs or ends without a word to it. */
  isRefusing(): boolean;
  /** Whether the browser was killed because it had given no first answer. */
  isSilent(): boolean;
  /** Resolves with the browser's last error messages once it has ended. */
  lastFaults(): Promise<string>;
}

export function launch(pipe: Pipe, options: LaunchOptions, helperLost?: (helper: LostHelper) => void): Browser {
  const dumps = join(options.profile, 'Crash Reports');
  const dropDumps = (): void => {
    try {
      rmSync(dumps, removalSync);
    } catch {
      // The crash reporter still writes there. What is left goes when the browser ends, or before it starts again.
    }
  };
  dropDumps();
  const child = spawn(options.browser.path, switches(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Every crash leaves a dump of the memory, in which a page's texts and its login can be read. The browser does not
    // work without its crash reporter, so it gets a folder for the dumps that can be deleted.
    env: {
      ...process.env,
      ...withoutIcons(options.profile),
      BREAKPAD_DUMP_LOCATION: dumps,
      ...options.env,
    },
    // In a process group of its own the browser does not get Ctrl-C, so that the client can first run the closing
    // events of its pages. On Windows there is no guard process, and the browser has to get Ctrl-C itself.
    detached: process.platform !== 'win32',
  });
  pipe.connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const faults: string[] = [];
  let [isRefusing, isSilent] = [false, false];
  const allSaid = new Promise((done) => child.stderr!.once('close', done));
  createInterface(child.stderr!).on('line', (line) => {
    const helper = lostHelper(line);
    if (helper) {
      dropDumps();
      helperLost?.(helper);
    }
    isRefusing ||= line.startsWith('DevTools remote debugging is disallowed');
    // The crash reporter complains after each crash, and would hide the reason.
    const [, fault] = /:(?:ERROR|FATAL):(?!third_party\/crashpad)[^\]]+\] (.+)/.exec(line) ?? [];
    if (fault) faults.push(fault);
    if (faults.length > 2) faults.shift();
  });
  const ended = new Promise<number | null>((done) => {
    child.once('error', () => done(null));
    child.once('exit', (code) => done(code));
  });
  pipe.on('Target.targetCrashed', dropDumps);
  void ended.then(dropDumps);
  void ended.then(() => {
    pipe.close();
    // A helper process that outlives the browser keeps this stream open. The short delay is for the last messages.
    setTimeout(() => child.stderr?.destroy(), 300).unref();
  });
  if (child.pid !== undefined) guard(child.pid, child.stderr!, ended);
  const kill = (): Promise<unknown> => {
    child.kill('SIGKILL');
    return ended;
  };
  const unanswered = setTimeout(() => {
    // Then the browser waits for the person.
    if (isForeign(options.profile)) return;
    isSilent = true;
    void kill();
  }, ANSWERS_WITHIN_MS);
  child.stdio[4]?.once('data', () => clearTimeout(unanswered));
  void ended.then(() => clearTimeout(unanswered));
  const close = async (): Promise<void> => {
    const late = setTimeout(() => void kill(), HANGS_AFTER_MS);
    pipe.tell('Browser.close');
    await ended;
    clearTimeout(late);
  };
  return {
    ended,
    close,
    kill,
    isRefusing: () => isRefusing,
    isSilent: () => isSilent,
    lastFaults: () => allSaid.then(() => faults.join(' ')),
  };
}
