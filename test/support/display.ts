// A display in memory with a window manager on it, and the hands of a person: a real mouse on real windows.
import { type ChildProcess, execFileSync, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { onTestFinished } from 'vitest';

const has = (program: string): boolean => {
  try {
    execFileSync('which', [program], { stdio: 'ignore' });
    return true;
  } catch {
    return false;
  }
};

/** Tests that need it are passed over where it is missing; `npm test` installs it on Debian. */
export const hasDisplay = ['Xvfb', 'openbox', 'xdotool', 'xprop', 'xmessage'].every(has);

export class Display {
  constructor(readonly name: string) {}

  private xdotool = (...args: (string | number)[]): string =>
    execFileSync('xdotool', args.map(String), { encoding: 'utf8', env: { ...process.env, DISPLAY: this.name } }).trim();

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

  /** Titles of all windows that a task bar would list. */
  titles(): string[] {
    const xprop = (...args: string[]): string =>
      spawnSync('xprop', ['-display', this.name, ...args], { encoding: 'utf8' }).stdout;
    const windows = xprop('-root', '_NET_CLIENT_LIST').match(/0x\w+/g) ?? [];
    // One may have closed meanwhile.
    return windows.flatMap((window) => /"(.*)"/.exec(xprop('-id', window, '_NET_WM_NAME'))?.[1] ?? []);
  }

  /** Behind the client's back, as the task bar does it. */
  minimize(window: string): void {
    this.xdotool('windowminimize', window);
  }

  /** Keys held together, "alt+F4", for the window in front. */
  press(keys: string): void {
    this.xdotool('key', keys);
  }

  click(x: number, y: number): void {
    this.xdotool('mousemove', x, y, 'click', 1);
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

/** Ends with the test. */
export async function openDisplay(size = '1280x800'): Promise<Display> {
  const server = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', `${size}x24`], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const children: ChildProcess[] = [server];
  onTestFinished(() => children.reverse().forEach((child) => child.kill()));
  const [number] = (await once(server.stdio[3]!, 'data')) as [Buffer];
  const name = `:${number.toString().trim()}`;
  children.push(spawn('openbox', [], { env: { ...process.env, DISPLAY: name }, stdio: 'ignore' }));
  return new Display(name);
}
