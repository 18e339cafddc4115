import { finished, isSegment, replaceDamaged } from '@/utils/segments';
import { Pieces } from './Pieces';

/** A playlist of a stream. All addresses in its lines are whole. */
export interface Playlist {
  address: string;
  lines: string[];
  /** Whether it names other playlists instead of segments: one for each quality, and maybe one for the sound. */
  isIndex: boolean;
  /** Whether it has no end mark, like that of a live stream. */
  isOpen: boolean;
}

/** Segments, keys and other playlists are named by their place beside the playlist, which a copy does not have. */
const withWholeAddress = (line: string, base: string): string =>
  isSegment(line)
    ? new URL(line, base).href
    : line.replace(/URI="([^"]+)"/, (_, address: string) => `URI="${new URL(address, base).href}"`);

export async function readPlaylist(address: string, answer: Response): Promise<Playlist> {
  const text = await answer.text();
  const isIndex = text.includes('#EXT-X-STREAM-INF');
  const lines = isIndex ? text.split('\n').map((line) => line.trim()) : finished(text);
  const isOpen = !isIndex && !text.includes('#EXT-X-ENDLIST');
  return { address, lines: lines.map((line) => withWholeAddress(line, answer.url)), isIndex, isOpen };
}

/** Returns the address of the playlist that a line of an index names. Most lines name none. */
export const playlistIn = (line: string): string | undefined =>
  isSegment(line) ? line : /^#EXT-X-MEDIA:.*URI="([^"]+)"/.exec(line)?.[1];

/** A copy of a stream's playlists that replaces damaged segments. It must be removed in the end. */
export class StreamCopy {
  /** Where the copy can be loaded. */
  address = '';
  readonly pieces: Pieces;
  private readonly copies = new Map<string, string>();

  /** If there is an index, it comes first. */
  constructor(playlists: readonly Playlist[], damaged: ReadonlySet<string>) {
    const all: string[] = [];
    // The index names the copies of the others, so its own copy is made last.
    for (const { address, lines, isIndex } of playlists.toReversed()) {
      const mended = isIndex ? lines.map((line) => this.withCopy(line)) : replaceDamaged(lines, damaged);
      const content = new Blob([mended.join('\n')], { type: 'application/vnd.apple.mpegurl' });
      this.address = URL.createObjectURL(content);
      this.copies.set(address, this.address);
      if (!isIndex) all.push(...mended);
    }
    this.pieces = new Pieces(all.join('\n'));
  }

  remove(): void {
    this.copies.forEach((copy) => URL.revokeObjectURL(copy));
  }

  /** In place of a quality that the school has lost, another one plays. */
  private withCopy(line: string): string {
    const named = playlistIn(line);
    return named ? line.replace(named, this.copies.get(named) ?? this.address) : line;
  }
}
