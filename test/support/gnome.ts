// The desktop of most people with Linux: GNOME's window manager on Wayland, with an X server of its own.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { onTestFinished } from 'vitest';
import { type Display, has, openDisplay } from './display';
import { testFolder } from './tracks';

/** `npm test` installs these programs on Debian. */
export const hasGnome = ['Xvfb', 'xdotool', 'mutter', 'Xwayland', 'dbus-run-session'].every(has);

/** With this line, a program on the desktop tells how it reaches the X server, and stays. */
const TELL = 'echo "$DISPLAY $XAUTHORITY"; exec sleep infinity';

/** Opens the desktop in a display of its own, where it has a mouse and keys. Also returns the environment of its programs. */
export async function openGnome(): Promise<{ display: Display; env: NodeJS.ProcessEnv }> {
  const display = await openDisplay({ manager: false, size: '1366x768' });
  const session = {
    XDG_RUNTIME_DIR: await testFolder(),
    XDG_SESSION_TYPE: 'wayland',
    XDG_CURRENT_DESKTOP: 'GNOME',
    WAYLAND_DISPLAY: 'wayland-gnome',
  };
  const size = { MUTTER_DEBUG_DUMMY_MODE_SPECS: '1366x768', LIBGL_ALWAYS_SOFTWARE: '1' };
  const manager = ['mutter', '--wayland', '--nested', `--wayland-display=${session.WAYLAND_DISPLAY}`];
  const desktop = spawn('dbus-run-session', ['--', ...manager, '--', 'sh', '-c', TELL], {
    env: { ...process.env, ...session, ...size, WAYLAND_DISPLAY: '', DISPLAY: display.name },
    stdio: ['ignore', 'pipe', 'ignore'],
    detached: true,
  });
  onTestFinished(() => void process.kill(-desktop.pid!));
  const [told] = (await once(desktop.stdout, 'data')) as [Buffer];
  const [DISPLAY, XAUTHORITY] = told.toString().trim().split(' ');
  return { display, env: { ...session, DISPLAY, XAUTHORITY } };
}
