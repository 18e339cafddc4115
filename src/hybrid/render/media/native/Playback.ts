import { isAboutSound } from '@/enum/sound';
import { localAddress } from '../../../sharedIPC/localAddress';
import { soundIsBack } from '../lostSound';
import { loadEvenUnseen } from '../unseen';
import { type PlayerEvents, PlayerFault, PlayerStatus } from './define';
import { Pieces } from './Pieces';
import type { PlayerRender } from './render';
import type { StreamCopy } from './StreamCopy';
import { StreamFaults } from './StreamFaults';

/** How long the last address may take to answer. */
const OPEN_MS = 20_000;
/** The same for a streamed lesson, whose first segment alone takes long on a slow line. */
const SLOW_OPEN_MS = 60_000;
/** How long a stream may stand still before it counts as interrupted, and how long any other address may take. */
const STALL_MS = 10_000;
/** The longest that a watchdog sleeps at once. */
const STEP_MS = 1000;
/** How often a hidden page looks for its first picture. */
const LOOK_MS = 20;
/** Seconds between two reports of the element's time. Damage is passed over that much earlier. */
const TICK = 0.25;
/** Seconds. How long before a damaged place the browser may already give up. */
const AHEAD = 1;
/** Seconds. A lesson that has played so long without a picture has none, or the browser cannot decode them. */
const BLIND = 5;
/** What the browser says of pictures that it cannot decode, if it says anything. */
const NOT_SUPPORTED = 'DECODER_ERROR_NOT_SUPPORTED';
/** How often the system's sound may fail at one place before that counts as a fault of the stream. */
const SOUND_TRIES = 9;
/** How often a stream is loaded again at one place: for half a minute, or for some seconds. */
const RETRIES = { patient: 24, impatient: 9 };

export interface Stream {
  /** Addresses or paths of the same stream, in the order in which they are tried. */
  addresses: readonly string[];
  start: number;
  /** Milliseconds between reports of the position. Without it there are none. */
  reportEvery?: number;
  /**
   * A recorded lesson that is over. Its page tells the pupil of long waits, so a lesson that cannot be opened gets as much
   * time as one that has played.
   */
  isLesson?: boolean;
}

export interface Sound {
  /** 0 to 1. */
  volume: number;
  muted: boolean;
  playbackRate: number;
}

type Tell = <Name extends keyof PlayerEvents>(name: Name, ...args: PlayerEvents[Name]) => void;

/** One stream, from opening to release. Its video element is not part of a page unless somebody adds it. */
export class Playback {
  status: PlayerStatus = PlayerStatus.PREPARING;
  /**
   * The duration as first reported, since pages compare positions with it and the browser corrects its own. 0 if live.
   */
  duration = 0;

  readonly video = document.createElement('video');
  private readonly listening = new AbortController();
  private address = '';
  /** Counts the addresses that have been loaded. After the last one the first follows. */
  private loads = 0;
  private readonly faults: StreamFaults;
  /** The position to go to when the address has been opened. Nothing while it is open. */
  private start?: number;
  /** The segments of a kept lesson, or of a stream that has lost some. */
  private pieces?: Pieces;
  private isKept = false;
  /** What is played in place of a stream that has failed. */
  private copy?: StreamCopy;
  /** Where and when a kept lesson has stopped, until it plays again. */
  private lost?: { position: number; since: number };
  /** Where the system's sound has last failed, and how often. */
  private mute = { position: -Infinity, times: 0 };
  private isPrepared = false;
  private hasDrawn = false;
  private isSearched = false;
  private owesSeek = false;
  private frameRequest = 0;
  private unseen?: number;
  private watchdog?: number;
  private reporter?: number;

  constructor(
    private readonly stream: Stream,
    /** Draws each picture. Without it the first picture is not reported either. */
    private readonly render: PlayerRender | undefined,
    private readonly tell: Tell,
  ) {
    this.faults = new StreamFaults(stream.addresses, stream.isLesson);
  }

  get position(): number {
    if (this.status === PlayerStatus.COMPLETED && this.duration) return this.duration;
    return Math.min(this.start ?? this.video.currentTime, this.duration || Infinity);
  }

  open(): void {
    const { video, stream } = this;
    const handlers = {
      loadedmetadata: () => this.opened(),
      timeupdate: () => {
        if (this.start !== undefined) return;
        if (this.isBlind) void this.searchPictures();
        this.passDamage();
        this.watchProgress();
      },
      playing: () => this.drawUnseen(),
      // A stream that begins with sound alone has its picture now.
      resize: () => video.paused || this.drawUnseen(),
      seeked: () => this.arrived(),
      ended: () => this.ended(),
      error: () => this.failed(video.error?.code ?? PlayerFault.NOT_PLAYABLE, video.error?.message ?? ''),
    };
    for (const [name, handler] of Object.entries(handlers)) {
      video.addEventListener(name, handler, { signal: this.listening.signal });
    }
    // Without this, pages could not read canvases that show pictures of another origin.
    video.crossOrigin = 'anonymous';
    if (stream.reportEvery) this.reporter = window.setInterval(() => this.report(), stream.reportEvery);
    this.load(stream.start);
  }

  setSound(sound: Sound): void {
    // The element resets its rate to the default for each new address.
    Object.assign(this.video, sound, { defaultPlaybackRate: sound.playbackRate });
  }

  pause(): void {
    if (this.isReleased) return;
    this.status = PlayerStatus.PAUSED;
    this.video.pause();
  }

  resume(): void {
    if (this.status !== PlayerStatus.PAUSED) return;
    this.status = this.isPrepared ? PlayerStatus.PLAYING : PlayerStatus.PREPARING;
    if (this.start !== undefined) return;
    // At its end, `play` would start the element from the beginning.
    if (this.video.ended) this.ended();
    else this.play();
  }

  seek(seconds: number): void {
    if (this.isReleased) return;
    if (this.status === PlayerStatus.COMPLETED) this.status = PlayerStatus.PAUSED;
    this.owesSeek = true;
    const target = Math.max(0, Number(seconds) || 0);
    if (this.start === undefined) this.moveTo(Math.min(target, this.duration || target));
    else this.start = target;
  }

  /** Frees the decoder. The canvases keep their last picture. */
  release(): void {
    this.listening.abort();
    clearTimeout(this.watchdog);
    clearTimeout(this.unseen);
    clearInterval(this.reporter);
    this.video.cancelVideoFrameCallback(this.frameRequest);
    this.video.removeAttribute('src');
    this.video.load();
    this.copy?.remove();
  }

  /** Whether this is a lesson that is over, from the disk or from the school. */
  private get isPast(): boolean {
    return this.isKept || this.stream.isLesson === true;
  }

  private get isBlind(): boolean {
    const { played, videoWidth } = this.video;
    if (videoWidth > 0 || !this.isPast) return false;
    return played.length > 0 && played.end(0) - played.start(0) > BLIND;
  }

  /** The browser plays the sound of a lesson whose pictures it cannot decode, as if there were none. */
  private async searchPictures(): Promise<void> {
    if (this.isSearched) return;
    this.isSearched = true;
    const isFailure = await this.faults.hasPictures(this.address);
    if (isFailure && !this.isReleased) this.giveUp(PlayerFault.NOT_PLAYABLE, 'no picture');
  }

  /** Whether an address is left that has not been tried. An address gets less time then. */
  private get hasAnother(): boolean {
    return this.loads < this.stream.addresses.length;
  }

  private get isReleased(): boolean {
    return this.listening.signal.aborted;
  }

  private load(start: number): void {
    this.start = start;
    const { addresses } = this.stream;
    const address = localAddress(addresses[this.loads++ % addresses.length] || '');
    this.address = address;
    this.copy?.remove();
    this.copy = this.pieces = undefined;
    this.isKept = Pieces.areIn(address);
    const longest = this.stream.isLesson && !this.isKept ? SLOW_OPEN_MS : this.isPrepared ? STALL_MS : OPEN_MS;
    this.watch(this.hasAnother ? STALL_MS : longest, () => this.failed(PlayerFault.TIMEOUT, 'no answer'));
    if (this.isKept) void this.openKept(address);
    else if (this.faults.areLasting) void this.openMended(address);
    else this.use(address);
  }

  private async openKept(address: string): Promise<void> {
    const { loads } = this;
    const pieces = await Pieces.of(address);
    if (this.isReleased || this.loads !== loads) return;
    this.pieces = pieces;
    this.use(address);
  }

  private async openMended(address: string): Promise<void> {
    const { loads } = this;
    const copy = await this.faults.mended(address);
    if (this.isReleased || this.loads !== loads) return copy?.remove();
    this.copy = copy;
    this.pieces = copy?.pieces;
    this.use(copy?.address ?? address);
  }

  /** An empty address fails later, like any other that cannot be played. */
  private use(address: string): void {
    this.video.src = address;
    loadEvenUnseen(this.video);
  }

  private opened(): void {
    const { video, start = 0, faults } = this;
    clearTimeout(this.watchdog);
    // Without an end mark, the browser would only play the lesson's last seconds.
    if (this.stream.isLesson && video.duration === Infinity && !faults.isEndless) {
      faults.isEndless = true;
      this.loads--;
      return this.load(start);
    }
    this.start = undefined;
    if (start > 0 || this.owesSeek || this.pieces?.damageAt(start)) this.moveTo(start);
    this.drawEachFrame();
    if (this.status === PlayerStatus.PREPARING) this.status = PlayerStatus.PLAYING;
    if (this.status === PlayerStatus.PLAYING) this.play();
    if (this.isPrepared) return;
    this.isPrepared = true;
    this.duration = Number.isFinite(video.duration) ? video.duration : 0;
    this.tell('onPrepared');
  }

  private play(): void {
    // This rejects if a pause comes first, or with an error that also has its own event.
    this.video.play().catch(() => undefined);
    this.watchProgress();
  }

  private moveTo(seconds: number): void {
    const damage = this.pieces?.damageAt(seconds);
    const isPassed = damage && damage.to < this.video.duration;
    if (isPassed) this.tell('onDamaged');
    this.video.currentTime = isPassed ? damage.to : seconds;
    this.watchProgress();
    // A live stream cannot seek, and the element does not report that.
    queueMicrotask(() => this.arrived());
  }

  private passDamage(): void {
    const { currentTime, playbackRate, seeking, played, duration } = this.video;
    if (this.lost && played.length > 0 && played.end(0) - played.start(0) > AHEAD) {
      this.lost = undefined;
      this.tell('onDamaged');
    }
    const damage = this.pieces?.damageAt(currentTime + TICK * playbackRate);
    if (!damage || seeking || this.status !== PlayerStatus.PLAYING) return;
    if (damage.to < duration) return this.moveTo(Math.max(currentTime, damage.from));
    this.tell('onDamaged');
    this.video.pause();
    this.ended();
  }

  /** Uses the position, since the element says that it plays while it waits for a playlist's first segments. */
  private watchProgress(): void {
    if (this.start !== undefined) return;
    const { currentTime } = this.video;
    this.watch(STALL_MS, () => {
      const standsStill = this.status === PlayerStatus.PLAYING && this.video.currentTime === currentTime;
      if (!standsStill) return;
      // The rest of a kept lesson cannot come later: no network is involved.
      if (this.isKept) return this.failed(PlayerFault.TIMEOUT, 'no data');
      this.tell('onInterrupted', PlayerFault.TIMEOUT, 'no data');
      // On a slow line, a lesson only needs time: the segment that is on its way would begin anew.
      if (this.stream.isLesson && this.hasAnother) this.tryAgain();
    });
  }

  private drawEachFrame(): void {
    if (!this.render) return;
    this.video.cancelVideoFrameCallback(this.frameRequest);
    this.frameRequest = this.video.requestVideoFrameCallback(() => {
      this.drawEachFrame();
      void this.draw();
    });
  }

  private async draw(): Promise<void> {
    if (!this.render || this.video.videoWidth === 0) return;
    await this.render.draw(this.video);
    if (this.hasDrawn || this.isReleased) return;
    this.hasDrawn = true;
    this.tell('onFirstVideo');
  }

  /** The browser reports no frames to hidden pages, but they wait for the first one. There is none before it plays. */
  private drawUnseen(): void {
    const { played, videoWidth } = this.video;
    if (!this.render || this.hasDrawn || this.isReleased || videoWidth === 0) return;
    if (played.length > 0 && played.end(0) > played.start(0)) void this.draw();
    clearTimeout(this.unseen);
    this.unseen = window.setTimeout(() => this.drawUnseen(), LOOK_MS);
  }

  private arrived(): void {
    if (!this.owesSeek || this.video.seeking || this.isReleased) return;
    this.owesSeek = false;
    this.tell('onSeekCompleted');
  }

  private report(): void {
    if (this.status === PlayerStatus.PLAYING) this.tell('onCurrentPosition', this.position);
  }

  private ended(): void {
    clearTimeout(this.watchdog);
    if (this.status !== PlayerStatus.PLAYING) return;
    this.status = PlayerStatus.COMPLETED;
    this.tell('onCompleted');
  }

  /** Loads the stream again where it is, maybe from another address. Returns false if that is hopeless. */
  private tryAgain(most = this.isPrepared || this.stream.isLesson ? RETRIES.patient : RETRIES.impatient): boolean {
    const { position } = this;
    if (!this.isPrepared && this.faults.isMissing) return false;
    // Nobody waits for a lesson that is paused, so it may take any time.
    const isPaused = this.status === PlayerStatus.PAUSED;
    const pause = this.faults.pauseAfter(
      position,
      this.copy ? undefined : this.video.buffered,
      isPaused ? Infinity : most,
    );
    if (pause === undefined) return false;
    this.start = position;
    const { PREPARING, PLAYING } = PlayerStatus;
    const isAwaited = this.status === PLAYING || (this.status === PREPARING && pause > 0);
    if (isAwaited) this.tell('onBuffering');
    if (pause > 0) this.watch(pause, () => this.load(this.start!));
    else this.load(position);
    return true;
  }

  /** Continues a kept lesson behind damage that the client had not found, if it plays anywhere nearby. */
  private tryBehind(): boolean {
    const next = this.isPrepared && this.isKept ? this.pieces?.after(this.position + AHEAD) : undefined;
    if (next === undefined) return false;
    this.lost ??= { position: this.position, since: performance.now() };
    if (performance.now() - this.lost.since >= STALL_MS) return false;
    this.loads--;
    this.load(next);
    return true;
  }

  /** Loads the stream again where it is as soon as there is sound. A live stream does not wait, since the class goes on. */
  private async awaitSound(): Promise<void> {
    const { position, loads } = this;
    const isLive = !this.isPast && this.isPrepared && this.duration === 0;
    clearTimeout(this.watchdog);
    this.start = position;
    if (this.status !== PlayerStatus.PAUSED) this.tell('onBuffering');
    await soundIsBack(isLive ? 1 : undefined);
    if (this.isReleased || this.loads !== loads) return;
    this.loads--;
    this.load(this.start);
  }

  /** Called when the sound has failed. Returns false if it does so again and again at one place, although it is there. */
  private mayAwaitSound(): boolean {
    const { position } = this;
    if (Math.abs(position - this.mute.position) > AHEAD) this.mute = { position, times: 0 };
    return ++this.mute.times <= SOUND_TRIES;
  }

  private failed(code: number, message: string): void {
    if (isAboutSound(message) && this.mayAwaitSound()) return void this.awaitSound();
    // Later in a lesson, a damaged segment may be the reason.
    const isHopeless = message.includes(NOT_SUPPORTED) && this.position === this.stream.start;
    if (isHopeless && !this.hasAnother) return this.giveUp(code, message);
    // The pupil has already waited long for a stream that gives no answer at all.
    const isMute = code === PlayerFault.TIMEOUT && !this.isPrepared && !this.stream.isLesson;
    if (!this.tryAgain(isMute ? 0 : undefined) && !this.tryBehind()) this.giveUp(code, message);
  }

  private giveUp(code: number, message: string): void {
    this.start = this.lost?.position ?? this.position;
    this.status = PlayerStatus.ERROR;
    this.release();
    this.tell('onError', code, message);
  }

  /** Takes short steps: a machine that has slept wakes every timer that was due meanwhile, and nothing could come. */
  private watch(ms: number, expired: () => void): void {
    clearTimeout(this.watchdog);
    const step = Math.min(ms, STEP_MS);
    this.watchdog = window.setTimeout(() => (ms > step ? this.watch(ms - step, expired) : expired()), step);
  }
}
