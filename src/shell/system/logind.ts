// Lock and sleep, as the login service of Linux reports them. Without that service there are no events and no errors.
import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import type { Socket } from 'node:net';
import { createInterface } from 'node:readline';
import type { PowerEvents } from '../types';

type Tell = (event: keyof PowerEvents) => void;

const SERVICE = 'org.freedesktop.login1';
const SESSIONS = '/org/freedesktop/login1/session';

/** The session's path on the bus. All but letters and digits is in hex there, and so is a digit at the start. */
const pathOf = (session: string): string =>
  `${SESSIONS}/${session.replace(/^\d|[^A-Za-z\d]/g, (letter) => `_${letter.charCodeAt(0).toString(16)}`)}`;

/** Turns the monitor's lines into events. Desktops announce a lock, or note it, or both: each change is one event. */
export function signalReader(session: string | undefined, tell: Tell): (line: string) => void {
  let isLocked = false;
  return (line) => {
    const sleeps = /Manager\.PrepareForSleep \((true|false)/.exec(line)?.[1];
    if (sleeps) return tell(sleeps === 'true' ? 'suspend' : 'resume');
    // Other people may be logged in as well, and their sessions do not matter.
    if (!session || !line.startsWith(`${pathOf(session)}:`)) return;
    const locks = /Session\.Lock |'LockedHint': <true>/.test(line);
    const unlocks = /Session\.Unlock |'LockedHint': <false>/.test(line);
    if (isLocked ? !unlocks : !locks) return;
    isLocked = locks;
    tell(locks ? 'lock-screen' : 'unlock-screen');
  };
}

function listen(read: (line: string) => void): void {
  // The shell ends the monitor when its own standard input ends. So a killed client leaves no monitor behind.
  const script = `gdbus monitor --system --dest ${SERVICE} & read -r _; kill $!`;
  const child = spawn('sh', ['-c', script], { stdio: ['pipe', 'pipe', 'ignore'] });
  child.on('error', () => {});
  createInterface(child.stdout).on('line', read);
  for (const part of [child, child.stdin as Socket, child.stdout as Socket]) part.unref();
}

export function watchLogind(tell: Tell, isHeadless: boolean): void {
  // A client without a display ignores the desktop's events, unless a test gives it a bus.
  const hasBus = process.env.DBUS_SYSTEM_BUS_ADDRESS || (!isHeadless && existsSync('/run/dbus/system_bus_socket'));
  if (!hasBus) return;
  const question = ['--method', 'org.freedesktop.DBus.Properties.Get', `${SERVICE}.Session`, 'Id'];
  const args = ['call', '--system', '--dest', SERVICE, '--object-path', `${SESSIONS}/auto`, ...question];
  execFile('gdbus', args, { timeout: 5000 }, (error, answer) => {
    if (error?.code === 'ENOENT') return;
    listen(signalReader(/'(.+)'/.exec(answer)?.[1] ?? process.env.XDG_SESSION_ID, tell));
  });
}
