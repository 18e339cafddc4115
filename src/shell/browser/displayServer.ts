import { once } from 'node:events';
import { connect, type NetConnectOpts } from 'node:net';

export type DisplayServer = 'x11' | 'wayland';

/** A server on another machine may be gone without a word. */
const ANSWERS_WITHIN_MS = 2000;

/** Where the X server listens that a value of DISPLAY names, such as ":0" or "localhost:10.0". */
function places(display: string): NetConnectOpts[] {
  const [, host, number] = /^(.*):(\d+)(?:\.\d+)?$/.exec(display) ?? [];
  if (number === undefined) return [];
  if (host && host !== 'unix') return [{ host, port: 6000 + Number(number) }];
  const path = `/tmp/.X11-unix/X${number}`;
  return [{ path }, { path: `\0${path}` }];
}

async function answers(place: NetConnectOpts): Promise<boolean> {
  const socket = connect(place);
  try {
    await once(socket, 'connect', { signal: AbortSignal.timeout(ANSWERS_WITHIN_MS) });
    return true;
  } catch {
    return false;
  } finally {
    socket.destroy();
  }
}

/**
 * Which of the desktop's display servers shows the windows. On Wayland no program may place its windows or bring back a
 * minimised one, so it is only used where no X server answers. Nearly all Wayland desktops have one.
 */
export async function displayServer({ DISPLAY = '', WAYLAND_DISPLAY } = process.env): Promise<DisplayServer> {
  if (!WAYLAND_DISPLAY) return 'x11';
  const found = await Promise.all(places(DISPLAY).map(answers));
  return found.includes(true) ? 'x11' : 'wayland';
}
