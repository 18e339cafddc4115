import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { isMac } from '@/utils/platform';

const run = promisify(execFile);

async function ask(program: string, ...args: string[]): Promise<string> {
  const { stdout } = await run(program, args, { env: { ...process.env, LC_ALL: 'C' }, timeout: 5000 });
  return stdout;
}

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

export const systemVolume: Volume = isMac ? mac : linux;
