import { type PlayerEvents, PlayerStatus } from './define';
import { Emitter } from './Emitter';
import { Playback, type Sound } from './Playback';
import { type CanvasCut, createPlayerRender, type PlayerRender } from './render';

/** A number from `distributePlayer`, or the name of a stream. */
export type PlayerId = number | string;

export interface PlayerOptions {
  canvas?: readonly CanvasCut[];
}

export interface PlayParams {
  cdn_url?: string;
  cdn_url_list?: readonly string[];
  /** Seconds. */
  start_pos?: number;
  /** Milliseconds between two "onCurrentPosition". */
  current_pos_interval?: number;
  /** Ignored, since the browser does its own buffering. */
  [other: string]: unknown;
}

type EventsWithId = { [Name in keyof PlayerEvents]: [id: PlayerId, ...PlayerEvents[Name]] };

/** The speeds that the browser can play without an error. */
const [SLOWEST, FASTEST] = [1 / 16, 16];

const within = (value: number, least: number, most: number): number => Math.min(most, Math.max(least, value));

let lastId = 0;

/**
 * The common part of media players and the live client. It plays one stream at a time and draws it into its canvases,
 * so the id that the operations take does not matter. The next stream keeps volume and speed.
 */
export class StreamPlayer extends Emitter<EventsWithId> {
  readonly #render: PlayerRender;
  readonly #sound: Sound = { volume: 1, muted: false, playbackRate: 1 };
  #playback?: Playback;
  #id: PlayerId = 0;

  constructor(options?: PlayerOptions) {
    super();
    this.#render = createPlayerRender(options?.canvas);
  }

  distributePlayer(): number {
    return (this.#id = ++lastId);
  }

  pullAndPlay(id: PlayerId, { cdn_url = '', cdn_url_list, start_pos, current_pos_interval }: PlayParams): void {
    this.stop();
    this.#id = id;
    const stream = {
      addresses: cdn_url_list ?? [cdn_url],
      start: Number(start_pos) || 0,
      reportEvery: current_pos_interval,
    };
    this.#playback = new Playback(stream, this.#render, (name, ...args) => this.emit(name, id, ...args));
    this.#playback.setSound(this.#sound);
    this.#playback.open();
  }

  /** Opens another stream, or the same one again, under the same id. */
  playAgain(params: PlayParams): void {
    this.pullAndPlay(this.#id, params);
  }

  pause(_id?: PlayerId): void {
    this.#playback?.pause();
  }

  resume(_id?: PlayerId): void {
    this.#playback?.resume();
  }

  stop(_id?: PlayerId): void {
    this.#playback?.release();
    this.#playback = undefined;
  }

  destroy(_id?: PlayerId): void {
    this.stop();
  }

  /** If seeks overlap, only the last one is reported. */
  seekTo(_id: PlayerId, seconds: number): void {
    this.#playback?.seek(seconds);
  }

  /** 0 to 100. */
  setVol(_id: PlayerId, volume: number): void {
    this.#change({ volume: within(Number(volume) || 0, 0, 100) / 100 });
  }

  mute(_id?: PlayerId, muted = true): void {
    this.#change({ muted: Boolean(muted) });
  }

  setPlaySpeed(_id: PlayerId, factor: number): void {
    this.#change({ playbackRate: within(Number(factor) || 1, SLOWEST, FASTEST) });
  }

  getStatus(): PlayerStatus {
    return this.#playback?.status ?? PlayerStatus.IDLE;
  }

  getDuration(): number {
    return this.#playback?.duration ?? 0;
  }

  getCurrentPosition(): number {
    return this.#playback?.position ?? 0;
  }

  #change(sound: Partial<Sound>): void {
    Object.assign(this.#sound, sound);
    this.#playback?.setSound(this.#sound);
  }
}
