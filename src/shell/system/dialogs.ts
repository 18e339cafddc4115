import { mkdir, readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { BoxAnswer } from '../inBrowser/dialogBox';
import type { Pick } from '../inBrowser/folderPicker';
import type { HostDialogs } from '../types';
import type { Window } from '../windows/window';
import { windowsName } from './disk';
import { drives } from './places';

/** An answer that a test gives in the pupil's place: the index of a button, a text, a folder, or null to cancel. */
export type DialogAnswer = number | string | null;

async function foldersIn(path: string): Promise<string[]> {
  const entries = await readdir(path, { withFileTypes: true }).catch(() => []);
  const folders = entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'));
  return folders.map(({ name }) => name).sort();
}

/**
 * Makes a folder and returns whether it exists now. Windows would let this process make a folder "con", for example,
 * which nobody could open or delete, so only names that every system accepts are allowed.
 */
async function makeFolder(parent: string, name: string): Promise<boolean> {
  if (windowsName(name) !== name) return false;
  return mkdir(join(parent, name), { recursive: true }).then(
    () => true,
    () => false,
  );
}

interface MessageBox {
  type: 'info' | 'warning' | 'error' | 'question';
  title: string;
  message: string;
  buttons?: string[];
  /** A further button, apart from the others. Its index comes last. */
  aside?: string;
  /** With this, the box has a field with this text, which the person can change. */
  given?: string;
}

export class Dialogs implements HostDialogs {
  readonly shown: (MessageBox | { type: 'folder'; title: string })[] = [];
  private readonly answers: DialogAnswer[] = [];

  constructor(
    private readonly front: () => Window | null,
    private readonly openWindow: () => Window,
    private readonly home: () => string,
  ) {}

  /** Gives the answer to the next box in the pupil's place. */
  answerNext(answer: DialogAnswer): void {
    this.answers.push(answer);
  }

  async message(box: MessageBox): Promise<BoxAnswer> {
    this.shown.push(box);
    if (this.answers.length) {
      const answer = this.answers.shift();
      return typeof answer === 'string' ? { button: 0, text: answer } : { button: Number(answer), text: box.given };
    }
    const { type, title, message, buttons = ['确定'], aside, given } = box;
    return this.inWindow((window) => window.ask('ask', type, title, message, buttons, aside, given), { button: 0 });
  }

  async error(title: string, message: string): Promise<void> {
    await this.message({ type: 'error', title, message });
  }

  async pickFolder({ title = '选择文件夹', start }: { title?: string; start?: string } = {}): Promise<string | null> {
    this.shown.push({ type: 'folder', title });
    if (this.answers.length) {
      const answer = this.answers.shift();
      return typeof answer === 'string' ? answer : null;
    }
    return this.inWindow((window) => this.pickIn(window, title, resolve(start ?? this.home())), null);
  }

  private async pickIn(window: Window, title: string, start: string): Promise<string | null> {
    const places = [{ name: '主文件夹', path: this.home(), isDrive: false }, ...(await drives())];
    let path = start;
    let news: string | undefined;
    for (;;) {
      const folders = await foldersIn(path);
      const step: Pick = await window.ask('pick', title, { path, folders, places, news });
      news = undefined;
      if ('cancel' in step) return null;
      if ('choose' in step) return path;
      if ('open' in step) path = resolve(path, step.open);
      else if (await makeFolder(path, step.make)) path = join(path, step.make);
      else news = `这里不能新建文件夹“${step.make}”`;
    }
  }

  /** Asks in the window that the pupil looks at, or in a new one. If that closes, the answer is `neutral`. */
  private async inWindow<T>(ask: (window: Window) => Promise<T>, neutral: T): Promise<T> {
    const present = this.front();
    const window = present ?? this.openWindow();
    // A page in full screen would cover the box.
    present?.endPageFullScreen();
    const closed = new Promise<T>((done) => window.once('closed', () => done(neutral)));
    const asked = ask(window).catch((error: unknown) => {
      if (window.isDestroyed()) return neutral;
      throw error;
    });
    const answer = await Promise.race([asked, closed]);
    if (!present) window.destroy();
    else if (!window.isDestroyed()) window.keyboard.giveBack();
    return answer;
  }
}
