import { LOCAL_ORIGIN } from '../../../sharedIPC/localAddress';

/** A part of the lesson, in seconds. */
interface Piece {
  from: number;
  to: number;
}

/** The segments of a kept lesson's playlist. The client has replaced each damaged segment by a marked one. */
export class Pieces {
  private readonly all: Piece[] = [];
  /** The damaged parts. Adjoining ones are joined. */
  private readonly damaged: Piece[] = [];

  constructor(playlist: string) {
    let [from, length, isDamaged] = [0, 0, false];
    for (const line of playlist.split('\n')) {
      if (line.startsWith('#EXTINF:')) length = parseFloat(line.slice('#EXTINF:'.length)) || 0;
      else if (line === '#DAMAGED') isDamaged = true;
      else if (line && !line.startsWith('#')) {
        const piece = { from, to: from + length };
        this.all.push(piece);
        const last = this.damaged.at(-1);
        if (isDamaged && last?.to === from) last.to = piece.to;
        else if (isDamaged) this.damaged.push({ ...piece });
        [from, isDamaged] = [piece.to, false];
      }
    }
  }

  /**
   * Resolves with nothing if the address is not a kept lesson's or cannot be read. The player then finds out by itself.
   */
  static async of(address: string): Promise<Pieces | undefined> {
    const answer = await fetch(address).catch(() => undefined);
    return answer?.ok ? new Pieces(await answer.text()) : undefined;
  }

  static areIn = (address: string): boolean => address.startsWith(LOCAL_ORIGIN) && /\.m3u8(\?|$)/.test(address);

  damageAt = (position: number): Piece | undefined =>
    this.damaged.find(({ from, to }) => from <= position && position < to);

  /** Returns where the next segment begins, or nothing in the last segment. */
  after = (position: number): number | undefined => this.all.find(({ from }) => from > position)?.from;
}
