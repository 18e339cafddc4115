import { spawn } from 'node:child_process';
import { X509Certificate, createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable, Writable } from 'node:stream';
import type { HostSettings } from '../types';
import { guard } from './guard';
import { type LostHelper, lostHelper } from './helpers';
import { withoutIcons } from './icons';
import type { Pipe } from './pipe';
import { SHELL_HOST } from './shellServer';

export interface LaunchOptions {
  path: string;
  profile: string;
  shellPort: number;
  /** Installs the document of the client's windows; once for each profile. */
  install: boolean;
  userAgent: string;
  settings: HostSettings;
  /** Laid over the client's own environment. */
  env: NodeJS.ProcessEnv;
}

/** Names the server's own key, so that no other certificate gets in with it. */
const fingerprint = (pemFile: string): string => {
  const key = new X509Certificate(readFileSync(pemFile)).publicKey.export({ type: 'spki', format: 'der' });
  return createHash('sha256').update(key).digest('base64');
};

function switches({ profile, shellPort, install, userAgent, settings }: LaunchOptions): string[] {
  const rules = [
    `MAP ${SHELL_HOST}:80 127.0.0.1:${shellPort}`,
    ...Object.entries(settings.resolve ?? {}).map(([name, address]) => `MAP ${name} ${address}`),
  ];
  const trusted = (settings.trust ?? []).map(fingerprint);
  return [
    '--remote-debugging-pipe',
    `--user-data-dir=${profile}`,
    // Task bars group windows by it.
    `--class=${settings.name}`,
    '--no-startup-window',
    '--no-first-run',
    '--no-default-browser-check',
    // Hosts of one domain share no process: they would reach into each other once both relax `document.domain`.
    '--enable-features=IsolatedWebApps,IsolatedWebAppDevMode,UnframedIwa,StrictOriginIsolation',
    // With the last one it would load no file by an old http link, though that leads to the school over https.
    '--disable-features=Translate,MediaRouter,OptimizationHints,DialMediaRouteProvider,TreatUnsafeDownloadsAsActive',
    ...(install ? [`--install-isolated-web-app-from-url=http://${SHELL_HOST}`] : []),
    `--host-resolver-rules=${rules.join(',')}`,
    ...(trusted.length ? [`--ignore-certificate-errors-spki-list=${trusted.join(',')}`] : []),
    ...(userAgent ? [`--user-agent=${userAgent}`] : []),
    // Pages of the school read the answers of its other hosts.
    '--disable-web-security',
    // That is for requests alone. Without its own checks a document could touch any frame of its process, register
    // service workers for any host, and end the browser with one whose script and scope differ in origin.
    '--blink-settings=webSecurityEnabled=true',
    '--no-proxy-server',
    '--autoplay-policy=no-user-gesture-required',
    '--js-flags=--expose-gc',
    // A class goes on while another window covers it.
    '--disable-background-timer-throttling',
    '--disable-renderer-backgrounding',
    '--disable-backgrounding-occluded-windows',
    // The browser asks nobody but the school.
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-default-apps',
    '--disable-sync',
    '--disable-quic',
    '--disable-breakpad',
    '--password-store=basic',
    ...(settings.headless
      ? ['--headless=new', '--screen-info={1920x1080}', '--use-fake-device-for-media-stream', '--mute-audio']
      : // The browser's menus and most of its keys are gone, and it says nothing over a full screen, which it leaves only
        // at the client's wish. Its stricter mode for apps opens every window in full screen first.
        ['--kiosk']),
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ];
}

/** It writes cookies and page storage last, which takes a busy machine many seconds. */
const CLOSE_MS = 15_000;

export interface Browser {
  /** Ends with the browser's process: its exit code, or null when a signal ended it. */
  ended: Promise<number | null>;
  /** Asks it to end, and ends it when it does not. */
  close(): Promise<void>;
  /** What it has complained of last, once it has ended. */
  lastFaults(): Promise<string>;
}

export function launch(pipe: Pipe, options: LaunchOptions, helperLost?: (helper: LostHelper) => void): Browser {
  const child = spawn(options.path, switches(options), {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    // Its crash dumps would lie among those of the person's own browser.
    env: {
      ...process.env,
      ...withoutIcons(options.profile),
      BREAKPAD_DUMP_LOCATION: join(options.profile, 'Crash Reports'),
      ...options.env,
    },
    // Ctrl-C is for the client, whose pages still have their say. Without a guard the browser has to get it too.
    detached: process.platform !== 'win32',
  });
  pipe.connect(child.stdio[3] as Writable, child.stdio[4] as Readable);
  const faults: string[] = [];
  const silent = new Promise((done) => child.stderr!.once('close', done));
  createInterface(child.stderr!).on('line', (line) => {
    const helper = lostHelper(line);
    if (helper) helperLost?.(helper);
    const [, fault] = /:(?:ERROR|FATAL):[^\]]+\] (.+)/.exec(line) ?? [];
    if (fault) faults.push(fault);
    if (faults.length > 2) faults.shift();
  });
  const ended = new Promise<number | null>((done) => {
    child.once('error', () => done(null));
    child.once('exit', (code) => done(code));
  });
  void ended.then(() => {
    pipe.close();
    // A helper that outlives the browser holds it open. Its last words are still read.
    setTimeout(() => child.stderr?.destroy(), 300).unref();
  });
  if (child.pid !== undefined) guard(child.pid, ended);
  const close = async (): Promise<void> => {
    const late = setTimeout(() => child.kill('SIGKILL'), CLOSE_MS);
    pipe.tell('Browser.close');
    await ended;
    clearTimeout(late);
  };
  return { ended, close, lastFaults: () => silent.then(() => faults.join(' ')) };
}
