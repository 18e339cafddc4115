// The client's record player in the page: one element that plays, and on the three-split page a second one that shows
// the teacher. Its messages call the page's handlers.
import { createNaClModule, type PluginElement, readAnswer } from '@kit/widgets/base/embeds';
import { define } from '@kit/widgets/base/registry';
import { client } from '../client';
import { type Start, startParameters, type Told } from './messages';
import { type PlayTimeReport, playTime } from './PlayTimeReport';

/** Seconds. After buffering for this long, the pupil is told. */
const BUFFERING = 5;
/** After buffering for this long, the pupil no longer counts as watching. */
const IDLE_MS = 60_000;

type TimeListener = (time: number) => void;

export interface PlayerHandlers {
  playStart(): void;
  getMaxDulation(seconds: number): void;
  timeUpdate(position: number): void;
  buffering(): void;
  playStop(): void;
  /** The player has skipped a damaged part of the lesson. */
  damaged(): void;
  /** Buffering takes too long. */
  networkError(): void;
  /** `code` is false for the answer to a start, and 10001 for an error. */
  abnormalHandler(told: Told, code: false | 10001): void;
  getUtcTime?(time: number): void;
  getPicData?: (told: Told) => void;
}

export interface PlayerSettings {
  type: 'default' | 'tss';
  streamEl: Element;
  headEl?: Element | null;
  events: PlayerHandlers;
}

export class RecordPlayer {
  private main?: PluginElement;
  private settings?: PlayerSettings;
  private currentPlayTime = 0;
  private maxDulation = 0;
  private liveRoomId?: number;
  /** True until the player has answered the last start. Its reports until then are about the video before. */
  private isStarting = false;
  private bufferingTimer?: number;
  private idleTimer?: number;
  private onTime?: TimeListener;
  /** The functions that wait for a picture, by the picture's path. */
  private readonly pictures = new Map<string, (told: Told) => void>();

  constructor(private readonly playTime: PlayTimeReport) {}

  createPlayer(settings: PlayerSettings): PluginElement {
    if (this.main) return this.main;
    this.settings = settings;
    const common = { type: 'player', width: '100%', height: '100%', handler: this.hear } as const;
    this.main = createNaClModule({ ...common, el: settings.streamEl });
    if (settings.type === 'tss' && settings.headEl) {
      this.send('set_mode', { mode: 'stream' });
      const head = createNaClModule({ ...common, el: settings.headEl, mode: 'head' });
      this.send('set_mode', { mode: 'head' }, { to: head });
    }
    return this.main;
  }

  /** Forgets the player, so that the next `createPlayer` makes a new one. */
  empty(): void {
    this.main = undefined;
  }

  reStart(start: Start): void {
    if (start.liveRoomId !== this.liveRoomId) this.currentPlayTime = this.maxDulation = 0;
    this.liveRoomId = start.liveRoomId;
    this.isStarting = true;
    // The last video's buffering must not count for this one.
    this.stopBuffering();
    const parameters = startParameters(start, this.settings?.type === 'tss');
    this.send('start_player', parameters, { callback: 'abnormalHandler' });
  }

  play = (): void => this.send('resume_player');
  pause = (): void => this.send('pause_player');

  seek(time: number): void {
    this.send('seek', { pos: time });
    this.stopBuffering();
  }

  setVolum = (volumn: number): void => this.send('set_volumn', { volumn });

  /** `speed` looks like "1.5X". */
  setPlaySpeed = (speed: string): void =>
    this.send('set_speed', { speed: parseFloat(speed) }, { callback: 'setCurrentSpeed' });

  /** Asks for the time of a new mark. Some callers pass the lesson's start instead of a callback; it is ignored. */
  getUtcTime(callback?: unknown): void {
    this.onTime = typeof callback === 'function' ? (callback as TimeListener) : undefined;
    this.send('get_player_utcTime', {}, { module: 'module_live', callback: 'getUtcTime' });
  }

  /** Writes the current frame to a JPEG file. Settles when the file is written or has failed. */
  snipping(path: string): Promise<void> {
    this.send('snipping', { img_path: path }, { module: 'module_live', callback: 'getPicData' });
    return new Promise((done, fail) => {
      this.pictures.set(path, ({ code }) => (code ? fail(new Error(`The picture is not written: ${code}`)) : done()));
    });
  }

  // @offered: the next two.
  getMaxDuration = (): number => this.maxDulation;
  getCurrentPlayTime = (): number => this.currentPlayTime;

  /** The window closes at this call, so the report has to be sent first. */
  exit(): void {
    this.playTime.stop();
    client.invokeMethod('VideoShowExit');
  }

  showScreenShot = (path: string): void => client.invokeMethod('Explorer', path);

  private send(
    method: string,
    parameters?: object,
    { to = this.main, module = 'module_player', callback = 'callback' } = {},
  ): void {
    to?.postMessage?.({ module, method, ...(parameters && { parameters }), callback });
  }

  /** Counts single seconds, since a machine that has slept wakes every timer that was due meanwhile. */
  private awaitPicture(events: PlayerHandlers, seconds = BUFFERING): void {
    const next = () => (seconds > 1 ? this.awaitPicture(events, seconds - 1) : events.networkError());
    this.bufferingTimer = window.setTimeout(next, 1000);
  }

  private stopBuffering(): void {
    clearTimeout(this.bufferingTimer);
    this.bufferingTimer = undefined;
  }

  private hear = ({ data }: MessageEvent<string>): void => {
    const answer = readAnswer(data);
    if (!answer || !this.settings) return;
    const { events } = this.settings;
    const told = answer.parameters as Told;
    if (answer.callback === 'getUtcTime' && Number(told.nUtcTime) >= 0) {
      this.onTime?.(told.nUtcTime!);
      events.getUtcTime?.(told.nUtcTime!);
    }
    if (answer.callback === 'getPicData') {
      events.getPicData?.(told);
      this.pictures.get(told.img_path!)?.(told);
      this.pictures.delete(told.img_path!);
    }
    if (answer.callback === 'abnormalHandler') {
      this.isStarting = false;
      events.abnormalHandler(told, false);
    }
    if (told.type) this.happened(told, events);
  };

  private happened(told: Told, events: PlayerHandlers): void {
    if (told.type === 'OnPlayerStart') this.isStarting = false;
    if (this.isStarting && ['OnPlayerDulation', 'OnPlayerStop'].includes(told.type!)) return;
    switch (told.type) {
      case 'OnPlayerStart':
        events.playStart();
        clearTimeout(this.idleTimer);
        this.idleTimer = undefined;
        this.playTime.send();
        this.stopBuffering();
        break;
      case 'OnPlayerMaxDulationTime':
        this.maxDulation = told.max_dulation_time!;
        events.getMaxDulation(this.maxDulation);
        break;
      case 'OnPlayerDulation':
        this.currentPlayTime = told.dulation!;
        events.timeUpdate(this.currentPlayTime);
        break;
      case 'OnBuffering':
        events.buffering();
        // Both timers are kept after they have fired: the player may report the same wait several times.
        this.idleTimer ??= window.setTimeout(() => this.playTime.stop(), IDLE_MS);
        if (!this.bufferingTimer) this.awaitPicture(events);
        break;
      case 'OnPlayerPause':
        this.playTime.stop();
        break;
      case 'OnPlayerResume':
        this.playTime.send();
        break;
      case 'OnPlayerStop':
        events.playStop();
        this.playTime.stop();
        this.stopBuffering();
        break;
      case 'OnDamaged':
        events.damaged();
        break;
      case 'OnError':
        this.playTime.stop();
        events.abnormalHandler(told, 10001);
    }
  }
}

export const recordPlayer = define('win-client-player:widget/common/player/player', () => new RecordPlayer(playTime()));
