import { isDeepStrictEqual } from 'node:util';
import { BrowserGone, type Pipe } from '../browser/pipe';
import type { Display, HostDisplays, Rect } from '../types';

export class Displays implements HostDisplays {
  /** Resolves with the browser's first answer, even if that is an error. */
  readonly known: Promise<void>;
  private learned = (): void => {};
  private list: Display[] = [
    {
      id: 1,
      size: { width: 1920, height: 1080 },
      workArea: { x: 0, y: 0, width: 1920, height: 1080 },
      scaleFactor: 1,
    },
  ];

  constructor(
    /** Where the window is that the person uses. */
    private readonly workplace: () => Rect | undefined = () => undefined,
    private readonly changed: () => void = () => {},
  ) {
    this.known = new Promise((done) => (this.learned = done));
  }

  primary = (): Display => this.list[0];

  present(): Display {
    const place = this.workplace();
    return place ? this.around(place) : this.primary();
  }

  /** The display on which the middle of this place lies, or the primary one. */
  around({ x, y, width, height }: Rect): Display {
    const isWithin = (at: number, start: number, length: number): boolean => at >= start && at < start + length;
    const found = this.list.find(
      ({ workArea }) =>
        isWithin(x + width / 2, workArea.x, workArea.width) && isWithin(y + height / 2, workArea.y, workArea.height),
    );
    return found ?? this.primary();
  }

  /** Asks the browser for the displays. Any of its pages can be used for that. */
  async read(pipe: Pipe, session: string): Promise<void> {
    try {
      await this.ask(pipe, session);
      this.learned();
    } catch (error) {
      // If the asked window has closed meanwhile, the next one will ask.
      if (!(error instanceof BrowserGone)) this.learned();
      throw error;
    }
  }

  private async ask(pipe: Pipe, session: string): Promise<void> {
    const { screenInfos } = await pipe.send('Emulation.getScreenInfos', undefined, session);
    if (!screenInfos.length) return;
    const list = screenInfos
      .map((screen, index) => ({
        isPrimary: screen.isPrimary,
        id: index + 1,
        size: { width: screen.width, height: screen.height },
        workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
        scaleFactor: screen.devicePixelRatio,
      }))
      .sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
      .map(({ isPrimary: _, ...display }) => display);
    if (isDeepStrictEqual(list, this.list)) return;
    this.list = list;
    this.changed();
  }
}
