import { runCommand } from '@/addons/natives/command';
import { windowsSound } from '@/addons/natives/windowsSound';
import { isMac, isWindows } from '@/utils/platform';

const ask = (program: string, ...args: string[]): Promise<string> => runCommand(program, args);

/** The system's loudspeaker. Both calls fail where the system does not have one, or does not tell. */
export interface Volume {
  /** Returns 0 to 100, and 0 while the loudspeaker is muted. */
  get(): Promise<number>;
  set(volume: number): Promise<void>;
}

const SINK = '@DEFAULT_SINK@';

const linux: Volume = {
  async get() {
    if (/yes/.test(await ask('pactl', 'get-sink-mute', SINK))) return 0;
    const [, percent] = /(\d+)%/.exec(await ask('pactl', 'get-sink-volume', SINK)) ?? [];
    if (!percent) throw new Error('no volume');
    return Math.min(100, Number(percent));
  },
  set: async (volume) => void (await ask('pactl', 'set-sink-volume', SINK, `${volume}%`)),
};

const mac: Volume = {
  async get() {
    if (/true/.test(await ask('osascript', '-e', 'output muted of (get volume settings)'))) return 0;
    return Number(await ask('osascript', '-e', 'output volume of (get volume settings)'));
  },
  set: async (volume) => void (await ask('osascript', '-e', `set volume output volume ${volume}`)),
};

export const systemVolume: Volume = isWindows ? windowsSound : isMac ? mac : linux;

const asked = new Map<Volume, Promise<number>>();

/**
 * Fails where the system does not tell. Windows may need seconds for its answer, and pages ask twice a second, so calls
 * that come meanwhile get the same answer.
 */
export function audibleVolume(of = systemVolume): Promise<number> {
  const answer = asked.get(of) ?? of.get().finally(() => asked.delete(of));
  asked.set(of, answer);
  return answer;
}
