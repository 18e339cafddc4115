import { runCommand } from '@/addons/natives/command';
import { windowsSound } from '@/addons/natives/windowsSound';
import { isMac, isWindows } from '@/utils/platform';

const ask = (program: string, ...args: string[]): Promise<string> => runCommand(program, args);

/** The system's loudspeaker. Fails on a system without one that can be asked. */
export interface Volume {
  /** 0 to 100. */
  get(): Promise<number>;
  isMuted(): Promise<boolean>;
  set(volume: number): Promise<void>;
}

const SINK = '@DEFAULT_SINK@';

const linux: Volume = {
  async get() {
    const [, percent] = /(\d+)%/.exec(await ask('pactl', 'get-sink-volume', SINK)) ?? [];
    if (!percent) throw new Error('no volume');
    return Math.min(100, Number(percent));
  },
  isMuted: async () => /yes/.test(await ask('pactl', 'get-sink-mute', SINK)),
  set: async (volume) => void (await ask('pactl', 'set-sink-volume', SINK, `${volume}%`)),
};

const mac: Volume = {
  get: async () => Number(await ask('osascript', '-e', 'output volume of (get volume settings)')),
  isMuted: async () => /true/.test(await ask('osascript', '-e', 'output muted of (get volume settings)')),
  set: async (volume) => void (await ask('osascript', '-e', `set volume output volume ${volume}`)),
};

export const systemVolume: Volume = isWindows ? windowsSound : isMac ? mac : linux;

const asked = new Map<Volume, Promise<number>>();

/**
 * 0 while it is muted. Fails where the system does not tell. Windows may need seconds for an answer, and pages ask twice
 * a second: whoever asks meanwhile gets the same answer.
 */
export function audibleVolume(of = systemVolume): Promise<number> {
  const ask = async (): Promise<number> => ((await of.isMuted()) ? 0 : of.get());
  const answer = asked.get(of) ?? ask().finally(() => asked.delete(of));
  asked.set(of, answer);
  return answer;
}
