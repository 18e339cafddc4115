// Decides how a stream goes on that has failed: after which pause it is loaded again, and without which segments.
import { isSegment, PACKET, replaceDamaged, tracksIn } from '@/utils/segments';
import { LOCAL_ORIGIN } from '../../../sharedIPC/localAddress';
import { type Piece, Pieces } from './Pieces';

/**
 * The pause before a stream is loaded again, and how it grows from one time to the next. It grows slowly, since pages
 * speak of a failure after five seconds, and a line that is back before should be found in time.
 */
const FIRST_PAUSE_MS = 300;
const GROWTH = 1.1;
const LONGEST_PAUSE_MS = 8000;
/** The segments are looked at after so many failures at one place, which take about a second, and then as often again. */
const SEVERAL = 4;
/** Seconds. Failures that lie closer together than this have happened at one place. */
const PLACE = 10;
/** Seconds. The browser loads segments about this long before they are shown, and fails as soon as it cannot. */
const LOADED_AHEAD = 30;
/** Seconds. The data that the browser has of a segment end a little before the next one begins. */
const GAP = 0.5;
const END = '#EXT-X-ENDLIST';

/** Statuses by which a server says that it will not have a file later either. */
const GONE = [404, 410];

/** Returns how many tracks a segment has, "gone" if the school has lost it, or nothing if it does not come now. */
async function tracksOf({ address }: Piece): Promise<number | 'gone' | undefined> {
  const answer = await fetch(address).catch(() => undefined);
  if (answer && GONE.includes(answer.status)) return 'gone';
  const reader = answer?.ok ? answer.body?.getReader() : undefined;
  const { value } = (await reader?.read().catch(() => undefined)) ?? {};
  void reader?.cancel().catch(() => undefined);
  return value && tracksIn(value.subarray(0, 10 * PACKET));
}

/** Returns the segments before the first one that has so many tracks, as far as they come. */
async function firstWithFewer(tracks: number, pieces: readonly Piece[]): Promise<Piece[]> {
  const fewer: Piece[] = [];
  for (const piece of pieces) {
    const count = await tracksOf(piece);
    if (count === undefined || Number(count) >= tracks) break;
    fewer.push(piece);
  }
  return fewer;
}

/** Segments and keys are named by their place beside the playlist, which is lost in a playlist of our own. */
const withWholeAddress = (line: string, base: string): string =>
  isSegment(line)
    ? new URL(line, base).href
    : line.replace(/URI="([^"]+)"/, (_, address: string) => `URI="${new URL(address, base).href}"`);

const isFromNetwork = (address: string): boolean => /^https?:/i.test(address) && !address.startsWith(LOCAL_ORIGIN);

export class StreamFaults {
  /** How often the stream has failed near this second. */
  private failures = 0;
  private place = 0;
  /** Where the last failure was, and the end of what the browser had loaded by then. */
  private position = 0;
  private loaded = 0;
  private readonly broken = new Set<string>();
  /** The position at which the segments have been looked at last. */
  private looked = -Infinity;
  private hasStalled = false;
  /** Playlists that the school does not have. */
  private readonly missing = new Set<string>();

  constructor(private readonly addresses: readonly string[]) {}

  /**
   * Notes a failure, and returns the pause before the next address is loaded. When every address has failed at this
   * place, there are `most` more tries. Then it returns nothing.
   */
  pauseAfter(position: number, buffered: TimeRanges, most: number): number | undefined {
    if (Math.abs(position - this.place) > PLACE) [this.place, this.failures] = [position, 0];
    this.position = position;
    this.loaded = buffered.length > 0 ? buffered.end(0) : position;
    const retries = ++this.failures - this.addresses.length;
    if (retries < 0) return 0;
    if (retries >= most || !this.addresses.some(isFromNetwork)) return undefined;
    return Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * GROWTH ** retries);
  }

  /** The stream stands still without an error. This has taken so long that the segments are looked at next. */
  stalled(): void {
    this.hasStalled = true;
  }

  /** Whether the school has none of the stream's playlists. One that has played may only be missing for a moment. */
  get isMissing(): boolean {
    return this.missing.size === new Set(this.addresses).size;
  }

  /** Whether it does not help to load the stream as it is. */
  get areLasting(): boolean {
    return this.broken.size > 0 || this.hasStalled || (this.failures > 0 && this.failures % SEVERAL === 0);
  }

  /**
   * Returns the playlist at this address without the segments that cannot be played. Returns nothing if the address can
   * be used as it is, if the playlist cannot be loaded, as without a line, and for live streams.
   */
  async mended(address: string): Promise<string | undefined> {
    this.hasStalled = false;
    if (!/\.m3u8(\?|$)/.test(address)) return undefined;
    const answer = await fetch(address).catch(() => undefined);
    if (answer && GONE.includes(answer.status)) this.missing.add(address);
    if (!answer?.ok) return undefined;
    const lines = (await answer.text()).split(/\r?\n/).map((line) => withWholeAddress(line, answer.url));
    if (!lines.includes(END)) return undefined;
    const whole = new Pieces(lines.join('\n')).all.filter((piece) => !this.broken.has(piece.address));
    for (const piece of await this.atFault(whole)) this.broken.add(piece.address);
    return this.broken.size > 0 ? replaceDamaged(lines, this.broken).join('\n') : undefined;
  }

  private async atFault(pieces: readonly Piece[]): Promise<Piece[]> {
    const { position, loaded } = this;
    const near = pieces.filter(({ from, to }) => to > position && from < position + LOADED_AHEAD);
    const looked = [...new Set([...pieces.slice(0, 1), ...near])];
    const tracks = await Promise.all(looked.map(tracksOf));
    const gone = looked.filter((_, index) => tracks[index] === 'gone');
    if (gone.length > 0) return gone;
    // The browser plays only the tracks of the first segment, and fails where another one begins.
    const first = Number(tracks[0]);
    const most = Math.max(...tracks.map((count) => Number(count ?? 0)));
    if (most > first) return firstWithFewer(most, pieces);

    // The line or the server may have recovered only now. A segment is to blame if the stream then fails here again.
    const isStubborn = Math.abs(position - this.looked) < 1;
    this.looked = position;
    const missing = looked.filter((_, index) => tracks[index] === undefined);
    if (!isStubborn || missing.length === looked.length) return [];
    if (missing.length > 0) return missing.slice(0, 1);
    // Where the sound is missing, the browser loads the pictures of later segments too, but stands still.
    const poorer = looked.filter((_, index) => Number(tracks[index]) < first);
    return poorer.length > 0 ? poorer : near.filter(({ from, to }) => from <= loaded + GAP && loaded + GAP < to);
  }
}
