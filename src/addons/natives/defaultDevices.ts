import { execFile } from 'node:child_process';

export interface Device {
  deviceId: string;
}

/** "success" or what went wrong, for the page that asked. */
function choose(what: 'set-default-source' | 'set-default-sink', { deviceId }: Device): Promise<string> {
  if (process.platform !== 'linux') return Promise.resolve('默认设备无法切换');
  return new Promise((done) => {
    // The id comes from a page: it is one argument, and never an option.
    execFile('pactl', ['--', what, deviceId], { timeout: 5000 }, (error) => done(error ? error.message : 'success'));
  });
}

export const setDefaultMic = (device: Device): Promise<string> => choose('set-default-source', device);
export const setDefaultSpk = (device: Device): Promise<string> => choose('set-default-sink', device);

/** The sound service's ids by the devices' descriptions; none where it cannot be asked. */
function idsOf(what: 'sources' | 'sinks'): Promise<Record<string, string>> {
  if (process.platform !== 'linux') return Promise.resolve({});
  return new Promise((done) => {
    execFile('pactl', ['list', what], { env: { ...process.env, LC_ALL: 'C' }, timeout: 5000 }, (_error, list) => {
      const devices = list.matchAll(/^\tName: (.+)\n\tDescription: (.+)$/gm);
      done(Object.fromEntries([...devices].map(([, id, description]) => [description, id])));
    });
  });
}

/** The ids that `setDefaultMic` and `setDefaultSpk` take, by the names that people see. */
export async function soundDeviceIds() {
  const [microphones, speakers] = await Promise.all([idsOf('sources'), idsOf('sinks')]);
  return { microphones, speakers };
}
