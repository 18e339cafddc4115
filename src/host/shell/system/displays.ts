import type { Pipe } from '../browser/pipe';
import type { Display, HostDisplays } from '../types';

export class Displays implements HostDisplays {
  private known: Display[] = [
    {
      id: 1,
      size: { width: 1920, height: 1080 },
      workArea: { x: 0, y: 0, width: 1920, height: 1080 },
      scaleFactor: 1,
    },
  ];

  primary = (): Display => this.known[0];
  all = (): Display[] => [...this.known];

  /** The browser knows the displays through any page of it. */
  async read(pipe: Pipe, session: string): Promise<void> {
    const { screenInfos } = await pipe.send('Emulation.getScreenInfos', undefined, session);
    if (!screenInfos.length) return;
    this.known = screenInfos
      .map((screen, index) => ({
        isPrimary: screen.isPrimary,
        id: index + 1,
        size: { width: screen.width, height: screen.height },
        workArea: { x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight },
        scaleFactor: screen.devicePixelRatio,
      }))
      .sort((a, b) => Number(b.isPrimary) - Number(a.isPrimary))
      .map(({ isPrimary: _, ...display }) => display);
  }
}
