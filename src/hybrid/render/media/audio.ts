import { isAboutSound } from '@/enum/sound';
import { localAddress } from '../../sharedIPC/localAddress';
import { write } from '../pageConsole';
import { soundIsBack } from './lostSound';
import { loadAnew, loadEvenUnseen } from './unseen';

export interface AudioOptions {
  /** The clip's address or path. */
  srcName?: string;
  audioId?: string;
  /** Counts only as the number 1. */
  loop?: number;
  /** Seconds. */
  position?: number;
  speed?: number;
}

export interface AudioAnswer {
  code: (typeof Code)[keyof typeof Code];
  /** Name of the method. */
  name: string;
  url?: string;
  audioId?: string;
  /** `closeAudio` gives the id under this name. */
  playerId?: string;
  data: object;
}

type Callback = (answer: AudioAnswer) => void;

const Code = { DONE: 200, ENDED: 202, NOT_FOUND: 404, FAILED: 500 } as const;

/** Logs what goes wrong after a clip is set up. The page does not hear of it. */
const logFailure = (error: Error): void => write('AudioManager_play', error.message);
const play = (clip: HTMLAudioElement): void => void clip.play().catch(logFailure);

const hasLostSound = ({ error }: HTMLAudioElement): boolean => isAboutSound(error?.message);

function clipOf(source: string): HTMLAudioElement {
  const clip = new Audio(localAddress(source));
  // If the path is no file of this machine, it is an address on the page's own host.
  if (source.startsWith('/')) {
    const useAddress = (): void => void (hasLostSound(clip) || loadAnew(clip, source).catch(logFailure));
    clip.addEventListener('error', useAddress, { once: true });
  }
  return clip;
}

function moveTo(clip: HTMLAudioElement, position = 0): void {
  if (position > 0 && position < clip.duration) clip.currentTime = position;
}

/** Pages wait for the end of a clip. So it goes on where it was if the system's sound has gone in the middle of it. */
async function goOnWithSound(clip: HTMLAudioElement): Promise<void> {
  const { currentTime, src } = clip;
  await soundIsBack();
  clip.addEventListener('loadedmetadata', () => moveTo(clip, currentTime), { once: true });
  await loadAnew(clip, src);
}

/** Returns 0 for a length that is not known yet. */
const wholeSeconds = (seconds: number): number => Math.trunc(seconds) || 0;

/** Plays clips inside the page. Callbacks tell the page what happens to them. */
export function createAudio() {
  /** The clips by their `audioId`, or by their `srcName` if they have none. */
  const playList = new Map<string, HTMLAudioElement>();
  const listed = (): string => JSON.stringify([...playList.keys()]);

  /** Makes a method that works on a listed clip. */
  const ofClip =
    (name: string, method: (clip: HTMLAudioElement, options: AudioOptions) => object | void) =>
    async (options: AudioOptions = {}, callback?: Callback): Promise<void> => {
      const { srcName: url, audioId } = options;
      const call = `propotyKey: ${name}, srcName: ${url}`;
      write(`AudioManager_start_{${call}, playList: ${listed()}}`);
      const clip = playList.get(String(audioId));
      const data = (clip && method(clip, options)) ?? {};
      callback?.({ code: clip ? Code.DONE : Code.NOT_FOUND, name, url, audioId, data });
      write(`AudioManager_end_${clip ? '成功' : '找不到资源'}_{${call}}`);
    };

  return {
    async startAudio(options: AudioOptions = {}, callback?: Callback): Promise<void> {
      write('AudioManager_startAudio_start_开始播放}');
      const { srcName: url, loop, position } = options;
      const audioId = options.audioId || url;
      const key = String(audioId);
      const about = { name: 'startAudio', url, data: {} };
      try {
        if (!url) throw new Error('no srcName');
        const clip = clipOf(url);
        clip.loop = loop === 1;
        clip.addEventListener('loadedmetadata', () => moveTo(clip, position), { once: true });
        clip.addEventListener('error', () => {
          if (hasLostSound(clip)) void goOnWithSound(clip).catch(logFailure);
        });
        clip.addEventListener('ended', () => {
          // Another clip may have taken over the id. That clip has not ended.
          if (playList.get(key) === clip) playList.delete(key);
          callback?.({ code: Code.ENDED, ...about });
          write(`AudioManager_startAudio_end_播放结束_{url: ${url}, playerId: ${key}, playList: ${listed()}}`);
        });
        play(clip);
        loadEvenUnseen(clip);
        playList.set(key, clip);
      } catch (error) {
        write(`AudioManager_startAudio_start_播放音频失败_{${String(error)}}`);
        callback?.({ code: Code.FAILED, ...about, audioId });
        throw error;
      }
      callback?.({ code: Code.DONE, ...about, audioId });
    },

    /** Stops the clip with this id, or all clips if there is none. */
    async closeAudio({ audioId = '', srcName: url = '' }: AudioOptions = {}, callback?: Callback): Promise<void> {
      write('AudioManager_closeAudio_start_停止播放}');
      const playerId = audioId || url;
      const about = { name: 'closeAudio', url, playerId, data: {} };
      const keys = playList.has(String(playerId)) ? [String(playerId)] : [...playList.keys()];
      try {
        for (const key of keys) {
          playList.get(key)?.pause();
          playList.delete(key);
        }
      } catch (error) {
        write(`AudioManager_closeAudio_end_停止音频失败_{${String(error)}}`);
        callback?.({ code: Code.FAILED, ...about });
        throw error;
      }
      write('AudioManager_closeAudio_end_停止播放完成');
      callback?.({ code: keys.length > 0 ? Code.DONE : Code.NOT_FOUND, ...about });
    },

    pauseAudio: ofClip('pauseAudio', (clip) => clip.pause()),
    resumeAudio: ofClip('resumeAudio', play),
    seekAudio: ofClip('seekAudio', (clip, { position }) => moveTo(clip, position)),
    speedAudio: ofClip('speedAudio', (clip, { speed }) => void (clip.playbackRate = Number(speed))),
    getAudioCurPosition: ofClip('getAudioCurPosition', (clip) => ({ total: wholeSeconds(clip.currentTime) })),
    getAudioDuration: ofClip('getAudioDuration', (clip) => ({ duration: wholeSeconds(clip.duration) })),
  };
}
