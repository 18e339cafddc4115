import { taggedLog, write } from '@kit/classroom/log';
import { CommonData } from '../lesson/CommonData';
import { pageApi } from '../page';

type Players = NonNullable<typeof pageApi.KRVPLAYER>;
type MediaPlayerClass = Players['KrvMediaPlayer'];
type MediaPlayer = InstanceType<MediaPlayerClass>;

export type PlayerEvent = 'onPrepared' | 'onError' | 'onInterrupted' | 'onSeekCompleted' | 'onFirstVideo' | 'onDamaged';
/** `details` are the code and the text of an error or an interruption. */
export type PlayerListener = (id: unknown, ...details: unknown[]) => void;

export interface PlayerSetup {
  /** Each canvas has the rectangle of the picture that it shows. */
  canvas: { $canvas: HTMLCanvasElement | null; scissor: string[] }[];
  url: string;
  uid: number | string;
  lessonId: number | string;
  appId?: number | string;
  liveroomId: number;
}

const PLAYING = 3;
const PAUSED = 4;

const log = taggedLog('[Player]');

export function getMediaPlayer(): MediaPlayerClass {
  const players: Partial<Players> = pageApi.KRVPLAYER ?? {};
  const { KrvMediaPlayer, KrvMediaPlayerNew } = players;
  const tell = (choice: string): void => write(`[getMediaPlayer] 有灰度开关，WinStuKrtc2NewPlayer ${choice}`);
  if (CommonData.WinStuKrtc2NewPlayer && KrvMediaPlayerNew) {
    tell('打开，有 KrvMediaPlayerNew，[是新播放器]');
    return KrvMediaPlayerNew;
  }
  tell(CommonData.WinStuKrtc2NewPlayer ? '打开，但没有 KrvMediaPlayerNew，[是老播放器]' : '关闭，[是老播放器]');
  if (!KrvMediaPlayer) throw new Error('the page has no player');
  return KrvMediaPlayer;
}

/** The page's only access to the client's player. Without a player, its methods do nothing or return 0. */
export class RoomPlayer {
  private media: MediaPlayer | undefined;
  /** Set once the player is ready for use. */
  private playerId: number | undefined;
  private setup: PlayerSetup | undefined;

  constructor(private readonly playerClass = getMediaPlayer) {}

  get isPlaying(): boolean {
    return this.media?.getStatus() === PLAYING;
  }

  get isPause(): boolean {
    return this.media?.getStatus() === PAUSED;
  }

  /** Returns undefined if the player was destroyed meanwhile. */
  async init(setup: PlayerSetup): Promise<MediaPlayer | undefined> {
    this.setup = setup;
    log.info('lbp-KrvPlayerSDK');
    if (this.media) {
      log.info('初始化后this.media');
      return this.media;
    }
    const media = (this.media = new (this.playerClass())({ canvas: setup.canvas }));
    log.info('新的this.media');
    await media.setupPlayerSdk(String(setup.lessonId), String(setup.uid), String(setup.appId ?? ''));
    if (this.media !== media) {
      media.cleanupPlayerSdk();
      return undefined;
    }
    this.playerId = media.distributePlayer();
    log.info('请求到新的this.playerId', this.playerId);
    window.addEventListener('beforeunload', this.destroyInFull);
    return media;
  }

  on(name: PlayerEvent, listener: PlayerListener): void {
    if (this.media) this.media.on(name, listener);
    else log.info('has empty on ', name);
  }

  /** Continues after a pause. Otherwise opens the address again, from its beginning. */
  play(): void {
    this.use((media, id, { url, liveroomId }) => {
      if (this.isPlaying) return;
      log.info('player-play', id, url);
      if (this.isPause) media.resume(id);
      else void media.prepareAndPlay(id, url, true, { liveroomId });
    });
  }

  pause = (): void => this.use((media, id) => media.pause(id));
  /** The player reports "onSeekCompleted" when it is done. */
  seek = (seconds: number): void => this.use((media, id) => media.seekTo(id, seconds));
  /** 0 to 100. */
  setVol = (volume: number): void => this.use((media, id) => media.setVol(id, volume));
  setPlaySpeed = (factor: number): void => this.use((media, id) => media.setPlaySpeed(id, factor));
  /** The length is known once the player has reported "onPrepared". */
  getduration = (): number => this.media?.getDuration() ?? 0;
  getCurrentPosition = (): number => this.media?.getCurrentPosition() ?? 0;

  destroy(full = false): void {
    this.use((media, id) => (full ? media.cleanupPlayerSdk() : media.destroy(id)));
    this.media = undefined;
    this.playerId = undefined;
    window.removeEventListener('beforeunload', this.destroyInFull);
  }

  private readonly destroyInFull = (): void => this.destroy(true);

  private use(work: (media: MediaPlayer, id: number, setup: PlayerSetup) => void): void {
    if (this.media && this.playerId !== undefined && this.setup) work(this.media, this.playerId, this.setup);
  }
}
