// The folder of the pupil's pictures, and pictures of a part of the page.
import dayjs from 'dayjs';
import { api } from '../base/api';
import { createNaClModule, readAnswer } from '../base/embeds';
import { define } from '../base/registry';

/** The folder's storage key. Pages write paths with backslashes on all systems, and the client understands them. */
const FOLDER = 'cachePath';

const LIT_MS = 100;

export const inFolder = (folder: string, name: string): string => `${folder.replace(/[\\/]$/, '')}\\${name}`;

type Listener = (argument: unknown) => void;

/** Each name has only one listener; a new one replaces the last. */
class EventSlots {
  private readonly slots = new Map<string, Listener>();

  on = (name: string, listener: Listener): void => void this.slots.set(name, listener);
  trigger = (name: string, argument?: unknown): void => this.slots.get(name)?.(argument);
  unbind = (name: string): void => void this.slots.delete(name);
}

declare global {
  interface Window {
    /** Milliseconds; a live room sets it. */
    lessonStartTime?: number;
  }
}

/** Flashes over a part of the page like a camera. Settles when the flash is gone, so that no picture shows it. */
async function flash({ left, top, width, height }: DOMRect): Promise<void> {
  const light = document.createElement('div');
  light.style.cssText = `position: fixed; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px;
    z-index: 9999; background: white; opacity: 0.8; pointer-events: none;`;
  document.body.append(light);
  const fading = light.animate({ opacity: 0 }, { delay: LIT_MS, duration: 100, fill: 'forwards' });
  await fading.finished;
  light.remove();
}

class ShotScreen {
  readonly $events = new EventSlots();
  private folder?: string;
  private readonly files = createNaClModule({ type: 'download', handler: ({ data }) => this.hear(data) });

  /** Asks for the folder, which is then also kept in the page's storage. */
  getImgDir = (): void => this.ask('getImgDir', { type: 'init' });
  /** @offered */
  getCachePath = (): void => this.ask('getCacheDir', {});

  /** Takes a picture of the first element that matches, as soon as the folder is known. */
  shotScreen = (selector: string): void => {
    const place = document.querySelector(selector)?.getBoundingClientRect();
    if (!place) return;
    const take = (): Promise<void> => this.capture(place);
    if (this.folder) return void take();
    this.$events.on('dir_success', () => {
      this.$events.unbind('dir_success');
      void take();
    });
    this.getImgDir();
  };

  /** Stores how many seconds the lesson has lasted by the school's clock. */
  getUtcTime = async (lessonStart?: number): Promise<void> => {
    const answer = await api<{ timestamp: number }>({ method: 'get', url: 'getCurrentTimestamp' }).catch(() => null);
    if (!answer || answer.data.errNo !== 0) return;
    const start = lessonStart || window.lessonStartTime || 0;
    localStorage.setItem('signTime', String(Math.trunc(answer.data.data!.timestamp - start / 1000)));
  };

  showScreenShot = (path: string): void => window.KCefClient?.invokeMethod('Explorer', path);

  private ask(method: string, parameters: object): void {
    this.files.postMessage?.(JSON.stringify({ method, parameters, callback: method }));
  }

  private hear(data: string): void {
    const { callback, parameters } = readAnswer(data) ?? {};
    if (callback === 'getImgDir') {
      this.folder = String(parameters!.getImgDir);
      this.$events.trigger('dir_success', this.folder);
      localStorage.setItem(FOLDER, this.folder);
    }
    if (callback === 'getCacheDir') localStorage.setItem(FOLDER, String(parameters!.getCacheDir));
  }

  private async capture(place: DOMRect): Promise<void> {
    const path = inFolder(this.folder!, dayjs().format('YYYY-MM-D-Hms[.jpg]'));
    const edges = [place.left, place.top, place.right, place.bottom].map(Math.round);
    await flash(place);
    window.KCefClient?.invokeMethod('ScreenShot', path, ...edges);
  }
}

export const shotScreen = define('win-common:widget/common/shot-screen/shot-screen', () => new ShotScreen());

/** Returns the path for a new picture, or undefined while the folder is unknown. */
export function newPicture(): string | undefined {
  const folder = localStorage.getItem(FOLDER);
  return folder ? inFolder(folder, `${Date.now()}.jpg`) : undefined;
}
