import { runCommand } from './command';
import { windowsSound } from './windowsSound';

export interface Device {
  deviceId: string;
}

/** Returns "success" or what went wrong, for the page that asked. */
async function choose(what: 'set-default-source' | 'set-default-sink', { deviceId }: Device): Promise<string> {
  try {
    if (process.platform === 'win32') await windowsSound.choose(deviceId);
    // The id comes from a page. After "--" it cannot be an option.
    else if (process.platform === 'linux') await runCommand('pactl', ['--', what, deviceId]);
    else return '默认设备无法切换';
    return 'success';
  } catch (error) {
    return (error as Error).message;
  }
}

export const setDefaultMic = (device: Device): Promise<string> => choose('set-default-source', device);
export const setDefaultSpk = (device: Device): Promise<string> => choose('set-default-sink', device);

/** Returns the sound service's ids by the devices' descriptions, or none if the service cannot be asked. */
async function idsOf(what: 'sources' | 'sinks'): Promise<Record<string, string>> {
  if (process.platform !== 'linux') return {};
  const list = await runCommand('pactl', ['list', what]).catch(() => '');
  const devices = list.matchAll(/^\tName: (.+)\n\tDescription: (.+)$/gm);
  return Object.fromEntries([...devices].map(([, id, description]) => [description, id]));
}

async function chosenIds(): Promise<string[]> {
  if (process.platform !== 'linux') return [];
  const ask = (what: string) => runCommand('pactl', [what]).catch(() => '');
  const answers = await Promise.all([ask('get-default-source'), ask('get-default-sink')]);
  return answers.map((id) => id.trim()).filter(Boolean);
}

/**
 * Returns the ids that `setDefaultMic` and `setDefaultSpk` take, by the names that people see. `chosen` has the ids of
 * the present default devices, but only on Linux: on other systems the browser tells them.
 */
export async function soundDeviceIds() {
  if (process.platform === 'win32') {
    return { chosen: [], ...(await windowsSound.devices().catch(() => ({ microphones: {}, speakers: {} }))) };
  }
  const [microphones, speakers, chosen] = await Promise.all([idsOf('sources'), idsOf('sinks'), chosenIds()]);
  return { microphones, speakers, chosen };
}
