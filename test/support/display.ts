// A display in memory with a window manager on it, and the hands of a person: a real mouse on real windows.
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, onTestFinished } from 'vitest';
import type { Picture } from './pictures';
import { testFolder } from './tracks';

const has = (program: string): boolean => {
  try {
    execFileSync('which', [program], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
};

/** Tests that need it are passed over where it is missing; `npm test` installs it on Debian. */
export const hasDisplay = ['Xvfb', 'openbox', 'tint2', 'xdotool', 'xprop', 'xev', 'xmessage'].every(has);

/** Codes of the keys that are held with others, or that change what all others do. */
const MODIFIERS = [37, 50, 62, 64, 66, 77, 78, 92, 105, 108, 133, 134, 203, 204, 205, 206, 207];
const KEYS = Array.from({ length: 247 }, (_, index) => index + 9).filter((code) => !MODIFIERS.includes(code));

/** For a window manager that leaves all keys but one to the window in front. */
const FEW_KEYS = `<openbox_config xmlns="http://openbox.org/3.4/rc"><keyboard>
  <keybind key="A-F4"><action name="Close"/></keybind>
</keyboard></openbox_config>`;

export class Display {
  constructor(
    readonly name: string,
    /** In which the X server keeps its picture. */
    private readonly folder: string,
  ) {}

  /** All that the person sees at this moment; quick enough for a series. */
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
      // What it complains of stands in the error.
      stdio: 'pipe',
    }).trim();

  /** Outer place of the window in front. */
  activeWindow(): { x: number; y: number; width: number; height: number } {
    const text = this.xdotool('getactivewindow', 'getwindowgeometry', '--shell');
    const value = (key: string): number => Number(new RegExp(`^${key}=(-?\\d+)$`, 'm').exec(text)?.[1]);
    return { x: value('X'), y: value('Y'), width: value('WIDTH'), height: value('HEIGHT') };
  }

  /** As the task bar does it with a window that was in front before. */
  bringBack(window: string): void {
    this.xdotool('windowactivate', window);
  }

  /** Another program's window comes to the front, until the test ends. */
  openOther(): void {
    const other = spawn('xmessage', ['other'], { env: { ...process.env, DISPLAY: this.name }, stdio: 'ignore' });
    onTestFinished(() => void other.kill());
  }

  /** Id of the window in front, for `bringBack`. */
  inFront = (): string => this.xdotool('getactivewindow');

  /** What a task bar shows of the window in front; of its icon the colour above the middle, "#rrggbb". */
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
    // One may have closed meanwhile.
    const titles = this.listed().flatMap(
      (window) => /"(.*)"/.exec(this.xprop('-id', window, '_NET_WM_NAME'))?.[1] ?? [],
    );
    return titles.filter((title) => title !== 'tint2');
  }

  /** Whether a task bar takes its part of the screen. */
  hasTaskBar(): boolean {
    const asked = ['-display', this.name, '-notype', '-root', '_NET_DESKTOP_GEOMETRY', '_NET_WORKAREA'];
    const [, height, , , , free] = spawnSync('xprop', asked, { encoding: 'utf8' }).stdout.match(/\d+/g) ?? [];
    return Number(free) < Number(height);
  }

  /** Behind the client's back, as the task bar does it. */
  minimize(window: string): void {
    this.xdotool('windowminimize', window);
  }

  /** Keys held together, "alt+F4", for the window in front. */
  press(keys: string): void {
    this.xdotool('key', keys);
  }

  /** Into whatever has the keys, about as fast as people can. */
  type(text: string): void {
    this.xdotool('type', '--delay', 40, text);
  }

  click(x: number, y: number, times = 1): void {
    this.xdotool('mousemove', x, y, 'click', '--repeat', times, '--delay', 80, 1);
  }

  /** For as long as the browser takes to end its full screen by it. */
  holdEscape(): void {
    this.xdotool('keydown', 'Escape', 'sleep', 2, 'keyup', 'Escape');
  }

  /** Every key of the keyboard, one after the other, while these are held. */
  async pressAll(...held: string[]): Promise<void> {
    const hold = (how: string): string[] => held.flatMap((key) => [how, key]);
    const keys = [...hold('keydown'), 'key', '--delay', '5', ...KEYS.map(String), ...hold('keyup')];
    // The client goes on meanwhile: it may live in this process.
    await once(spawn('xdotool', keys, { env: { ...process.env, DISPLAY: this.name }, stdio: 'ignore' }), 'exit');
  }

  /** Grows by an entry with every window, menu or tip that comes on the screen until the test ends. */
  async newWindows(): Promise<string[]> {
    const seen: string[] = [];
    const watch = spawn('xev', ['-display', this.name, '-root', '-event', 'substructure']);
    onTestFinished(() => void watch.kill());
    createInterface(watch.stdout).on('line', (line) => line.startsWith('MapNotify') && seen.push(line));
    // It watches as soon as it sees a window of our own.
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
 * Ends with the test. With a panel it has a task bar of 30 pixels along its lower edge. Without `desktopKeys` only Alt+F4
 * is the desktop's, and the window in front gets all others.
 */
export async function openDisplay({ size = '1280x800', panel = false, desktopKeys = true } = {}): Promise<Display> {
  const folder = await testFolder();
  // Without "-noreset" the server begins anew whenever its last client leaves, and turns away whoever comes at that moment:
  // the window manager or the panel, when somebody has looked at the display before them.
  const server = spawn('Xvfb', ['-noreset', '-displayfd', '3', '-screen', '0', `${size}x24`, '-fbdir', folder], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const children: ChildProcess[] = [server];
  onTestFinished(() => children.reverse().forEach((child) => child.kill()));
  const [number] = (await once(server.stdio[3]!, 'data')) as [Buffer];
  const display = new Display(`:${number.toString().trim()}`, folder);
  const env = { ...process.env, DISPLAY: display.name };
  const keys = join(folder, 'keys.xml');
  await writeFile(keys, FEW_KEYS);
  // A window that comes while the window manager starts can stay out of sight for ever, so nothing may open before it says
  // that it is there.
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
