import { LOCAL_ORIGIN } from '../../../sharedIPC/localAddress';

/** Seconds of the lesson. */
interface Piece {
  from: number;
  to: number;
}

/** The segments of a kept lesson's playlist. In the place of each damaged one the client has put another, marked. */
export class Pieces {
  private readonly all: Piece[] = [];
  /** Those that follow one another are one. */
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

  /** Nothing for an address that is no kept lesson's, or cannot be read: then the player finds out by itself. */
  static async of(address: string): Promise<Pieces | undefined> {
    const answer = await fetch(address).catch(() => undefined);
    return answer?.ok ? new Pieces(await answer.text()) : undefined;
  }

  static areIn = (address: string): boolean => address.startsWith(LOCAL_ORIGIN) && /\.m3u8(\?|$)/.test(address);

  damageAt = (position: number): Piece | undefined =>
    this.damaged.find(({ from, to }) => from <= position && position < to);

  /** Where the next one begins; nothing in the last. */
  after = (position: number): number | undefined => this.all.find(({ from }) => from > position)?.from;
}
