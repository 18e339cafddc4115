// A display in memory with a window manager. Tests use it as a person would, with a real mouse and real keys.
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, onTestFinished, vi } from 'vitest';
import type { Picture } from './pictures';
import { testFolder } from './tracks';

export const has = (program: string): boolean => {
  try {
    execFileSync('which', [program], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
};

/** Tests that need a display are skipped where a program for it is missing. `npm test` installs them on Debian. */
export const hasDisplay = ['Xvfb', 'openbox', 'tint2', 'xdotool', 'xprop', 'xev', 'xmessage', 'xrandr'].every(has);

/** Codes of the keys that are held together with others, or that change what other keys do. */
const MODIFIERS = [37, 50, 62, 64, 66, 77, 78, 92, 105, 108, 133, 134, 203, 204, 205, 206, 207];
const KEYS = Array.from({ length: 247 }, (_, index) => index + 9).filter((code) => !MODIFIERS.includes(code));

/** With these settings, the window manager uses only Alt+F4 and leaves all other keys to the window in front. */
const FEW_KEYS = `<openbox_config xmlns="http://openbox.org/3.4/rc"><keyboard>
  <keybind key="A-F4"><action name="Close"/></keybind>
</keyboard></openbox_config>`;

export class Display {
  constructor(
    readonly name: string,
    /** The X server keeps its picture in this folder. */
    private readonly folder: string,
  ) {}

  /** Everything that is on the screen at this moment. Fast enough to take many pictures in a row. */
  picture(): Picture {
    const file = readFileSync(join(this.folder, 'Xvfb_screen0'));
    const field = (index: number): number => file.readUInt32BE(index * 4);
    const [width, height, colours] = [4, 5, 19].map(field);
    const data = file.subarray(field(0) + colours * 12).subarray(0, width * height * 4);
    // Each pixel has the bytes blue, green, red and nothing.
    for (let at = 0; at < data.length; at += 4) {
      [data[at], data[at + 2], data[at + 3]] = [data[at + 2], data[at], 0xff];
    }
    return { width, height, data };
  }

  private xdotool = (...args: (string | number)[]): string =>
    execFileSync('xdotool', args.map(String), {
      encoding: 'utf8',
      env: { ...process.env, DISPLAY: this.name },
      // With this, the error includes what the program has complained about.
      stdio: 'pipe',
    }).trim();

  /** Position and size of the window in front. */
  activeWindow(): { x: number; y: number; width: number; height: number } {
    const text = this.xdotool('getactivewindow', 'getwindowgeometry', '--shell');
    const value = (key: string): number => Number(new RegExp(`^${key}=(-?\\d+)$`, 'm').exec(text)?.[1]);
    return { x: value('X'), y: value('Y'), width: value('WIDTH'), height: value('HEIGHT') };
  }

  /** Brings a window to the front, as the task bar does it. */
  bringBack(window: string): void {
    this.xdotool('windowactivate', window);
  }

  /** Opens a window of another program in front, until the test ends. */
  openOther(): void {
    const other = spawn('xmessage', ['other'], { env: { ...process.env, DISPLAY: this.name }, stdio: 'ignore' });
    onTestFinished(() => void other.kill());
  }

  /** Id of the window in front, for `bringBack`. */
  inFront = (): string => this.xdotool('getactivewindow');

  /** What a task bar shows for the window in front. `colour` is a point of its icon above the middle, as "#rrggbb". */
  inTaskBar(): { title: string; group: string; colour: string } {
    const property = (...args: string[]): string =>
      execFileSync('xprop', ['-display', this.name, '-id', this.inFront(), '-notype', ...args], { encoding: 'utf8' });
    const [width, height, ...pixels] = property('32c', '_NET_WM_ICON').split('=')[1].split(',').map(Number);
    const pixel = pixels[Math.floor(height / 8) * width + Math.floor(width / 2)];
    return {
      title: this.xdotool('getactivewindow', 'getwindowname'),
      group: property('WM_CLASS').split('"')[3],
      colour: `#${pixel.toString(16).padStart(8, '0').slice(2)}`,
    };
  }

  private xprop = (...args: string[]): string =>
    spawnSync('xprop', ['-display', this.name, ...args], { encoding: 'utf8' }).stdout;

  /** Ids of all windows that a task bar would list, the oldest first. */
  listed = (): string[] => this.xprop('-root', '_NET_CLIENT_LIST').match(/0x\w+/g) ?? [];

  titles(): string[] {
    // A window may have closed meanwhile.
    const titles = this.listed().flatMap(
      (window) => /"(.*)"/.exec(this.xprop('-id', window, '_NET_WM_NAME'))?.[1] ?? [],
    );
    return titles.filter((title) => title !== 'tint2');
  }

  /** Changes the size of the screen, such as "1024x768". It cannot become larger than it was at first. */
  resize(size: string): void {
    const xrandr = (...args: string[]): string =>
      execFileSync('xrandr', ['-display', this.name, ...args], { encoding: 'utf8' });
    if (!xrandr().includes(` ${size} `)) {
      const [width, height] = size.split('x');
      xrandr('--newmode', size, '0', width, '0', '0', width, height, '0', '0', height);
      xrandr('--addmode', 'screen', size);
    }
    xrandr('--output', 'screen', '--mode', size);
  }

  private xset = (...args: (string | number)[]): void =>
    void execFileSync('xset', ['-display', this.name, 's', ...args.map(String)]);

  /** The screen goes dark when nobody has touched the mouse or a key for so many seconds. */
  darkensAfter(seconds: number): void {
    // Otherwise the screen would only be switched off, which no picture shows.
    this.xset('noblank');
    this.xset(seconds, seconds);
  }

  wake = (): void => this.xset('reset');

  isDark = (): boolean => {
    const { data } = this.picture();
    return data.every((byte, at) => byte === data[at % 4]);
  };

  /** Whether a task bar takes up a part of the screen. */
  hasTaskBar(): boolean {
    const asked = ['-display', this.name, '-notype', '-root', '_NET_DESKTOP_GEOMETRY', '_NET_WORKAREA'];
    const [, height, , , , free] = spawnSync('xprop', asked, { encoding: 'utf8' }).stdout.match(/\d+/g) ?? [];
    return Number(free) < Number(height);
  }

  isMinimized = (window: string): boolean => this.xprop('-id', window, 'WM_STATE').includes('Iconic');

  /** Minimises a window without the client's help, as the task bar does it. */
  minimize(window: string): void {
    this.xdotool('windowminimize', window);
  }

  /** Presses keys together, such as "alt+F4", in the window in front. */
  press(keys: string): void {
    this.xdotool('key', keys);
  }

  /** Types into whatever has the focus, about as fast as people can. */
  type(text: string): void {
    this.xdotool('type', '--delay', 40, text);
  }

  click(x: number, y: number, times = 1, msApart = 80): void {
    this.xdotool('mousemove', x, y, 'click', '--repeat', times, '--delay', msApart, 1);
  }

  /** Turns the wheel of the mouse there, and presses Ctrl meanwhile. */
  turnWheel(x: number, y: number): void {
    const turn = ['click', '--repeat', 3, '--delay', 30, 4];
    this.xdotool('mousemove', x, y, 'sleep', 0.2, ...turn, 'keydown', 'ctrl', ...turn, 'keyup', 'ctrl');
  }

  /** Holds the key as long as the browser wants before it leaves full screen. */
  holdEscape(): void {
    this.xdotool('keydown', 'Escape', 'sleep', 2, 'keyup', 'Escape');
  }

  /** Presses every key of the keyboard, one after the other, while these are held. */
  async pressAll(...held: string[]): Promise<void> {
    const hold = (how: string): string[] => held.flatMap((key) => [how, key]);
    const keys = [...hold('keydown'), 'key', '--delay', '5', ...KEYS.map(String), ...hold('keyup')];
    // This must not block, since the client may run in this process.
    await once(spawn('xdotool', keys, { env: { ...process.env, DISPLAY: this.name }, stdio: 'ignore' }), 'exit');
  }

  /** Returns a list that gets an entry for each window, menu or tip that appears until the test ends. */
  async newWindows(): Promise<string[]> {
    const seen: string[] = [];
    const watch = spawn('xev', ['-display', this.name, '-root', '-event', 'substructure']);
    onTestFinished(() => void watch.kill());
    let isMapped = false;
    createInterface(watch.stdout).on('line', (line) => {
      // The line after the event's name says which window it is.
      const window = isMapped && /window (0x\w+)/.exec(line)?.[1];
      if (window) seen.push(this.xprop('-id', window, 'WM_CLASS', '_NET_WM_NAME', '_NET_WM_WINDOW_TYPE'));
      isMapped = line.startsWith('MapNotify');
    });
    // As soon as a window of ours is in the list, the watch works.
    const other = spawn('xmessage', ['other'], { env: { ...process.env, DISPLAY: this.name }, stdio: 'ignore' });
    await expect.poll(() => seen).not.toEqual([]);
    other.kill();
    return seen;
  }

  rightClick(x: number, y: number): void {
    this.xdotool('mousemove', x, y, 'click', 3);
  }

  drag(x: number, y: number, byX: number, byY: number): void {
    const steps = [1, 2, 3, 4, 5].flatMap((step) => [
      'mousemove',
      Math.round(x + (byX * step) / 5),
      Math.round(y + (byY * step) / 5),
      'sleep',
      0.05,
    ]);
    this.xdotool('mousemove', x, y, 'mousedown', 1, 'sleep', 0.1, ...steps, 'mouseup', 1);
  }
}

/**
 * Opens a display, which ends with the test. With `panel` it has a task bar of 30 pixels at the bottom. Without
 * `desktopKeys`, the desktop uses only Alt+F4, and the window in front gets all other keys. Without `manager` it is like
 * that of a kiosk, where no window manager runs.
 */
export async function openDisplay({
  size = '1280x800',
  panel = false,
  desktopKeys = true,
  manager: isManaged = true,
} = {}): Promise<Display> {
  const folder = await testFolder();
  // Without "-noreset", the server restarts whenever its last client leaves, and refuses connections at that moment.
  // That could hit the window manager or the panel, if another program has looked at the display before them.
  const server = spawn('Xvfb', ['-noreset', '-displayfd', '3', '-screen', '0', `${size}x24`, '-fbdir', folder], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const children: ChildProcess[] = [server];
  onTestFinished(() => children.reverse().forEach((child) => child.kill()));
  const [number] = (await once(server.stdio[3]!, 'data')) as [Buffer];
  const display = new Display(`:${number.toString().trim()}`, folder);
  if (!isManaged) return display;
  const env = { ...process.env, DISPLAY: display.name };
  const keys = join(folder, 'keys.xml');
  await writeFile(keys, FEW_KEYS);
  // A window that opens while the window manager starts can stay hidden for ever, so this waits until the manager has
  // reported that it is ready.
  const options = ['--startup', 'echo ready', ...(desktopKeys ? [] : ['--config-file', keys])];
  const manager = spawn('openbox', options, { env, stdio: ['ignore', 'pipe', 'ignore'] });
  children.push(manager);
  await once(manager.stdout, 'data');
  if (panel) {
    const settings = join(folder, 'panel');
    await writeFile(settings, 'panel_items = T\npanel_size = 100% 30\npanel_position = bottom center horizontal\n');
    children.push(spawn('tint2', ['-c', settings], { env, stdio: 'ignore' }));
    await expect.poll(() => display.hasTaskBar()).toBe(true);
  }
  return display;
}

/** Opens a display for a host that runs in the process of the test itself. */
export async function openDisplayHere(options?: Parameters<typeof openDisplay>[0]): Promise<Display> {
  const display = await openDisplay(options);
  vi.stubEnv('DISPLAY', display.name);
  onTestFinished(() => void vi.unstubAllEnvs());
  return display;
}
