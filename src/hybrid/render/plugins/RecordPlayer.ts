import { localAddress } from '../../sharedIPC/localAddress';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { PlayerFault, PlayerStatus } from '../media/native/define';
import { Playback, type Sound } from '../media/native/Playback';
import { createPlayerRender } from '../media/native/render';
import { write } from '../pageConsole';
import { cover, showPart, tellPage, whenRemoved } from './embed';
import { addressesOf, type Message, type Parameters, partOf, type StartParameters } from './messages';
import { PictureFlow } from './PictureFlow';

/** The code by which pages know a lesson that cannot be played. */
const NOT_PLAYABLE = 10001;
const FAILED = 1;

const isWebAddress = (address: string): boolean => /^https?:\/\//i.test(address);

let starts = 0;

/** Plays lessons in place of an embed, one after the other. The next lesson keeps the volume, but not the speed. */
export class RecordPlayer {
  private readonly sound: Sound = { volume: 1, muted: false, playbackRate: 1 };
  private playback?: Playback;
  private present = new AbortController();
  /** Handles messages one after the other: those that arrive while a lesson is looked up are meant for that lesson. */
  private heard: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly embed: HTMLEmbedElement,
    private readonly client: PageMessenger,
    /** Where the page shows the teacher apart. */
    private readonly head: () => HTMLCanvasElement | undefined,
  ) {
    whenRemoved(embed, () => this.stop());
  }

  hear({ method, parameters = {}, callback = '' }: Message): void {
    const answer = (result: object): void => tellPage(this.embed, callback, result);
    this.heard = this.heard
      .then(() => this.perform(method, parameters, answer))
      .catch((error: Error) => write('record player', method, error.message));
  }

  private perform(method: string, parameters: Parameters, answer: (result: object) => void): unknown {
    switch (method) {
      case 'start_player':
        return this.start(parameters, answer);
      case 'resume_player':
        answer({});
        return this.resume();
      case 'pause_player':
        answer({});
        return this.pause();
      case 'seek':
        answer({});
        return this.seek(Number(parameters.pos));
      case 'set_volumn':
        answer({});
        return this.change({ volume: Math.min(100, Math.max(0, Number(parameters.volumn) || 0)) / 100 });
      case 'set_speed':
        answer({});
        return this.change({ playbackRate: Number(parameters.speed) || 1 });
      case 'get_player_utcTime':
        return answer({ nUtcTime: this.playback ? Math.floor(this.playback.position) : -1 });
      case 'snipping':
        // This can take long, and nothing else waits for it.
        return void this.snip(String(parameters.img_path)).then(
          () => answer({ code: 0, img_path: parameters.img_path }),
          (error: Error) => {
            write('no picture of the lesson', error.message);
            answer({ code: FAILED, img_path: parameters.img_path });
          },
        );
      default:
        return answer({});
    }
  }

  private tell(type: string, more: object = {}): void {
    tellPage(this.embed, '', { type, ...more });
  }

  private stop(): void {
    this.present.abort();
    this.playback?.release();
    this.playback?.video.remove();
    this.playback = undefined;
  }

  private async start(parameters: StartParameters, answer: (result: object) => void): Promise<void> {
    this.stop();
    const addresses = await Promise.all(addressesOf(parameters).map((address) => this.playable(address)));
    if (!this.embed.isConnected) return;
    const { signal } = (this.present = new AbortController());
    const stream = { addresses, start: Number(parameters.pos) || 0, isLesson: true };
    let owesAnswer = true;
    const playback = new Playback(stream, this.headRender(parameters), (event: string, ...details: unknown[]) => {
      if (signal.aborted) return;
      if (event === 'onPrepared') {
        owesAnswer = false;
        answer({ code: 0 });
        this.tell('OnPlayerMaxDulationTime', { max_dulation_time: Math.floor(playback.duration) });
      } else if (event === 'onCompleted') {
        reportPosition();
        this.tell('OnPlayerStop');
      } else if (event === 'onDamaged') {
        this.tell('OnDamaged');
      } else if (event === 'onBuffering') {
        flow.interrupt();
      } else if (event === 'onError') {
        const told = { code: NOT_PLAYABLE, isSilent: details[0] === PlayerFault.TIMEOUT };
        if (owesAnswer) answer(told);
        this.tell('OnError', told);
      }
    });
    this.playback = playback;
    const { video } = playback;
    cover(this.embed, video);
    const part = partOf(parameters, 'stream');
    if (part) showPart(video, part);
    const flow = new PictureFlow(video, (isFlowing) => this.tell(isFlowing ? 'OnPlayerStart' : 'OnBuffering'), signal);
    const reportPosition = this.positionReports(playback, Number(parameters.time_callback_spacing) || 1000);
    // The browser raises this event four times a second and after each seek.
    video.addEventListener('timeupdate', reportPosition, { signal });
    this.change({ playbackRate: 1 });
    playback.open();
  }

  /** Decodes the playlist of a kept lesson. Returns "" if it cannot be played, which then fails like a bad address. */
  private async playable(address: string): Promise<string> {
    if (isWebAddress(address)) return address;
    const playlist = await this.client.invoke('plugins/lesson', address).catch((error: Error) => {
      write('no kept lesson', error.message);
      return '';
    });
    // All lessons use the same file name, and the browser would otherwise take an earlier one from its cache.
    return playlist && `${localAddress(playlist)}?${++starts}`;
  }

  private headRender(parameters: StartParameters) {
    const scissor = partOf(parameters, 'head') as (string | number)[] | undefined;
    const $canvas = scissor && this.head();
    return $canvas && createPlayerRender([{ $canvas, scissor }]);
  }

  /** At normal speed, reports each second of the lesson as it begins. */
  private positionReports(playback: Playback, spacing: number): () => void {
    let reported = -1;
    return () => {
      const step = Math.floor((playback.position * 1000) / (spacing * playback.video.playbackRate));
      if (playback.status === PlayerStatus.PREPARING || step === reported) return;
      reported = step;
      this.tell('OnPlayerDulation', { dulation: Math.floor(playback.position) });
    };
  }

  private pause(): void {
    const { playback } = this;
    if (playback?.status !== PlayerStatus.PREPARING && playback?.status !== PlayerStatus.PLAYING) return;
    playback.pause();
    this.tell('OnPlayerPause');
  }

  private resume(): void {
    const { playback } = this;
    if (playback?.status === PlayerStatus.COMPLETED) playback.seek(0);
    if (playback?.status !== PlayerStatus.PAUSED) return;
    playback.resume();
    this.tell('OnPlayerResume');
  }

  private seek(seconds: number): void {
    const hadEnded = this.playback?.status === PlayerStatus.COMPLETED;
    this.playback?.seek(seconds);
    if (hadEnded) this.playback?.resume();
  }

  private change(sound: Partial<Sound>): void {
    this.playback?.setSound(Object.assign(this.sound, sound));
  }

  private async snip(path: string): Promise<void> {
    const video = this.playback?.video;
    if (!video || video.readyState < video.HAVE_CURRENT_DATA) throw new Error('nothing is shown');
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: video.videoWidth, height: video.videoHeight });
    canvas.getContext('2d')!.drawImage(video, 0, 0);
    // Not `toBlob`, which waits until the page is idle: while a video plays, that can take seconds.
    const picture = atob(canvas.toDataURL('image/jpeg', 0.95).split(',')[1]);
    const bytes = Uint8Array.from(picture, (character) => character.charCodeAt(0));
    await this.client.invoke('plugins/picture', bytes, path);
  }
}
