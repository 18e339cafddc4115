import { readdir } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type { Pick } from '../inBrowser/dialogBox';
import type { HostDialogs, MessageBox } from '../types';
import type { Window } from '../windows/window';

/** What the client last showed, and the answers that wait for the next boxes. */
export type DialogAnswer = number | string | null;

export class Dialogs implements HostDialogs {
  readonly shown: (MessageBox | { type: 'folder'; title: string })[] = [];
  private readonly answers: DialogAnswer[] = [];

  constructor(
    private readonly front: () => Window | null,
    private readonly openWindow: () => Window,
    private readonly home: () => string,
  ) {}

  /** Answers the next box in the pupil's place. */
  answerNext(answer: DialogAnswer): void {
    this.answers.push(answer);
  }

  async message(box: MessageBox): Promise<number> {
    this.shown.push(box);
    if (this.answers.length) return Number(this.answers.shift());
    const { type, title, message, buttons = ['确定'] } = box;
    return this.inWindow((window) => window.ask('ask', type, title, message, buttons), 0);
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
    let folder = resolve(start ?? this.home());
    for (;;) {
      const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
      const names = entries
        .filter((entry) => entry.isDirectory() && !entry.name.startsWith('.'))
        .map(({ name }) => name);
      const step = await this.inWindow<Pick>((window) => window.ask('pick', title, folder, names.sort()), {
        cancel: true,
      });
      if ('cancel' in step) return null;
      if ('choose' in step) return folder;
      folder = resolve(join(folder, step.open));
    }
  }

  /** In the window that the pupil looks at, or in one of its own. The neutral answer stands for a window that closes. */
  private async inWindow<T>(ask: (window: Window) => Promise<T>, neutral: T): Promise<T> {
    const present = this.front();
    const window = present ?? this.openWindow();
    const closed = new Promise<T>((done) => window.once('closed', () => done(neutral)));
    const asked = ask(window).catch((error: unknown) => {
      if (window.isDestroyed()) return neutral;
      throw error;
    });
    const answer = await Promise.race([asked, closed]);
    if (!present) window.destroy();
    return answer;
  }
}
