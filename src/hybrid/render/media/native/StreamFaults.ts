// Decides how a stream goes on that has failed: after which pause it is loaded again, and without which segments.
import { hasPictures, PACKET, tracksIn } from '@/utils/segments';
import { LOCAL_ORIGIN } from '../../../sharedIPC/localAddress';
import { type Piece, Pieces } from './Pieces';
import { type Playlist, playlistIn, readPlaylist, StreamCopy } from './StreamCopy';

/**
 * The pause before a stream is loaded again, and how it grows from one time to the next. It grows slowly, since pages
 * speak of a failure after five seconds, and a line that is back before should be found in time.
 */
const FIRST_PAUSE_MS = 300;
const GROWTH = 1.1;
const LONGEST_PAUSE_MS = 8000;
/** After so many more failures at one place, a segment is to blame even if nothing seems to be wrong with it. */
const SEVERAL = 6;
/** Seconds. Failures that lie closer together than this have happened at one place. */
const PLACE = 10;
/** Seconds. The browser loads segments about this long before they are shown, and fails as soon as it cannot. */
const LOADED_AHEAD = 30;
/** Seconds. The data that the browser has of a segment end a little before the next one begins. */
const GAP = 0.5;
/** The table of a segment's tracks lies in one of its first packets. */
const START = 10 * PACKET;

/** Statuses by which a server says that it will not have a file later either. */
const GONE = [404, 410];

/**
 * Asks the school past the browser's cache, which would let the player wait for the same file until this answer has
 * ended.
 */
const ask = (address: string, headers?: HeadersInit): Promise<Response | undefined> =>
  fetch(address, { cache: 'no-store', headers }).catch(() => undefined);

/** Returns the beginning of a file, "gone" if the school has lost it, or nothing if it does not come now. */
async function startOf(address: string): Promise<Uint8Array | 'gone' | undefined> {
  const answer = await ask(address, { range: `bytes=0-${START - 1}` });
  if (answer && GONE.includes(answer.status)) return 'gone';
  if (!answer?.ok) return undefined;
  const start: number[] = [];
  try {
    for await (const chunk of answer.body ?? []) {
      start.push(...chunk.subarray(0, START));
      if (start.length >= START) break;
    }
  } catch {
    return undefined;
  }
  return Uint8Array.from(start);
}

/** Returns how many tracks a segment has, or what is known instead. */
async function tracksOf({ address }: Piece): Promise<number | 'gone' | undefined> {
  const start = await startOf(address);
  return start instanceof Uint8Array ? tracksIn(start) : start;
}

/** Returns the segments before the first one that has so many tracks, as far as they come. Lost ones have none. */
async function firstWithFewer(tracks: number, pieces: readonly Piece[]): Promise<Piece[]> {
  const fewer: Piece[] = [];
  for (const piece of pieces) {
    const count = await tracksOf(piece);
    if (count === undefined || (count !== 'gone' && count >= tracks)) break;
    fewer.push(piece);
  }
  return fewer;
}

const isFromNetwork = (address: string): boolean => /^https?:/i.test(address) && !address.startsWith(LOCAL_ORIGIN);

export class StreamFaults {
  /** Whether the browser takes the lesson for a live stream, since its playlist has no end mark. */
  isEndless = false;
  /** How often the stream has failed around this second. */
  private failures = 0;
  private around = 0;
  /** How often the school has answered after these failures. Those without a line say nothing about the segments. */
  private answered = 0;
  /** The second of the last failure, and the end of what the browser had loaded by then. */
  private lastAt = 0;
  private loaded = 0;
  private readonly damaged = new Set<string>();
  /** Playlists that the school does not have. */
  private readonly missing = new Set<string>();

  constructor(
    private readonly addresses: readonly string[],
    /** A lesson is over, even if its playlist has no end mark. */
    private readonly isLesson = false,
  ) {}

  /**
   * Notes a failure, and returns the pause before the next address is loaded. When every address has failed at this
   * place, there are `most` more tries. Then it returns nothing. For a copy, the browser does not tell what it has loaded.
   */
  pauseAfter(position: number, buffered: TimeRanges | undefined, most: number): number | undefined {
    if (Math.abs(position - this.around) > PLACE) {
      [this.around, this.failures, this.answered, this.loaded] = [position, 0, 0, 0];
    }
    this.lastAt = position;
    this.loaded = Math.max(this.loaded, position, buffered?.length ? buffered.end(0) : 0);
    this.failures++;
    if (this.retries < 0) return 0;
    if (this.retries >= most || !this.addresses.some(isFromNetwork)) return undefined;
    return Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * GROWTH ** this.retries);
  }

  /** Whether the school has none of the stream's playlists, and not only for a moment. */
  get isMissing(): boolean {
    return this.retries >= SEVERAL && this.addresses.every((address) => this.missing.has(address));
  }

  /** Whether it does not help to load the stream as it is. */
  get areLasting(): boolean {
    return this.isEndless || this.retries >= 0;
  }

  /**
   * Returns a copy of the stream at this address, without the segments that cannot be played. Returns nothing if its
   * playlists cannot be loaded, as without a line, and for live streams.
   */
  async mended(address: string): Promise<StreamCopy | undefined> {
    const playlists = await this.playlistsAt(address);
    const lists = playlists.filter(({ isIndex }) => !isIndex);
    if (lists.length === 0 || (!this.isLesson && lists.some(({ isOpen }) => isOpen))) return undefined;
    if (this.failures > 0) this.answered++;
    for (const { lines } of this.failures > 0 ? lists : []) {
      const whole = new Pieces(lines.join('\n')).all.filter((piece) => !this.damaged.has(piece.address));
      for (const piece of await this.atFault(whole)) this.damaged.add(piece.address);
    }
    return new StreamCopy(playlists, this.damaged);
  }

  /** Whether the lesson at this address has pictures, as far as its first segment or its file tells. */
  async hasPictures(address: string): Promise<boolean> {
    const lists = (await this.playlistsAt(address)).filter(({ isIndex }) => !isIndex);
    const [first = { address }] = lists.flatMap(({ lines }) => new Pieces(lines.join('\n')).all);
    const start = await startOf(first.address);
    // An MP4 file has this word where a track with pictures begins.
    return start instanceof Uint8Array && (hasPictures(start) || new TextDecoder().decode(start).includes('vide'));
  }

  private get retries(): number {
    return this.failures - this.addresses.length;
  }

  /** Returns the playlists that can be loaded now. */
  private async playlistsAt(address: string): Promise<Playlist[]> {
    if (!/\.m3u8(\?|$)/.test(address)) return [];
    const first = await this.read(address);
    const others = first?.isIndex ? first.lines.flatMap((line) => playlistIn(line) ?? []) : [];
    const read = await Promise.all(others.map((other) => this.read(other)));
    return [first, ...read].filter((playlist) => playlist !== undefined);
  }

  private async read(address: string): Promise<Playlist | undefined> {
    const answer = await ask(address);
    if (answer && GONE.includes(answer.status)) this.missing.add(address);
    return answer?.ok ? readPlaylist(address, answer) : undefined;
  }

  private async atFault(pieces: readonly Piece[]): Promise<Piece[]> {
    const { lastAt, loaded } = this;
    const near = pieces.filter(({ from, to }) => to > lastAt && from < lastAt + LOADED_AHEAD);
    const looked = [...new Set([...pieces.slice(0, 1), ...near])];
    const tracks = await Promise.all(looked.map(tracksOf));
    const gone = looked.filter((_, index) => tracks[index] === 'gone');
    if (gone.length > 0) return gone;
    // The browser plays only the tracks of the first segment, and fails where another one begins.
    const first = Number(tracks[0]);
    const most = Math.max(...tracks.map((count) => Number(count ?? 0)));
    if (most > first) return firstWithFewer(most, pieces);

    // The line or the server may have recovered by now.
    const missing = looked.filter((_, index) => tracks[index] === undefined);
    if (this.answered <= SEVERAL || missing.length === looked.length) return [];
    if (missing.length > 0) return missing.slice(0, 1);
    // Where the sound is missing, the browser loads the pictures of later segments too, but fails here.
    const poorer = looked.filter((_, index) => Number(tracks[index]) < first);
    if (poorer.length > 0) return poorer;
    const next = near.filter(({ from, to }) => from <= loaded + GAP && loaded + GAP < to);
    // A failure right behind it counts as one at this place. Otherwise a lesson that cannot be played would never end.
    for (const { to } of next) this.around = to;
    return next;
  }
}
