import { DAMAGED, isSegment } from '@/utils/segments';
import { LOCAL_ORIGIN } from '../../../sharedIPC/localAddress';

/** A part of the lesson, in seconds. */
interface Part {
  from: number;
  to: number;
}

export interface Piece extends Part {
  address: string;
}

/**
 * The segments of a lesson's playlist, in which each damaged segment has been replaced by a marked one. The playlists of
 * several qualities may follow one another.
 */
export class Pieces {
  readonly all: Piece[] = [];
  /** The damaged parts. Adjoining ones are joined. */
  private readonly damaged: Part[] = [];

  constructor(playlist: string) {
    let [from, length, isDamaged] = [0, 0, false];
    for (const line of playlist.split('\n')) {
      if (line === '#EXTM3U') from = 0;
      else if (line.startsWith('#EXTINF:')) length = parseFloat(line.slice('#EXTINF:'.length)) || 0;
      else if (line === DAMAGED) isDamaged = true;
      else if (isSegment(line)) {
        const piece = { from, to: from + length, address: line };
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

  damageAt = (position: number): Part | undefined =>
    this.damaged.find(({ from, to }) => from <= position && position < to);

  /** Returns where the next segment begins, or nothing in the last segment. */
  after = (position: number): number | undefined => this.all.find(({ from }) => from > position)?.from;
}
