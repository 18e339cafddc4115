// Makes one list of devices from two: the browser's, whose ids pages need to record, and the client's, whose ids the
// system needs.

export interface DeviceEntry {
  /** The client's id, or the browser's if the client does not know the device. */
  id: string;
  /** The browser's id. */
  deviceId: string;
  name: string;
  groupId: string;
}

export interface Devices {
  /** The three defaults are empty if there is no such device. */
  defaultMicId: string;
  defaultSpkId: string;
  defaultCameraId: string;
  micDevices: DeviceEntry[];
  spkDevices: DeviceEntry[];
  cameraDevices: DeviceEntry[];
}

export const noDevices = (): Devices => ({
  ...{ defaultMicId: '', defaultSpkId: '', defaultCameraId: '' },
  ...{ micDevices: [], spkDevices: [], cameraDevices: [] },
});

type ClientDevices = NonNullable<Window['KCefClient']>['MediaDevices'];

/** The client's ids, by the names of the devices. */
type Ids = [name: string, id: string][];
interface ClientIds extends Record<'audioinput' | 'audiooutput' | 'videoinput', Ids> {
  /** The ids of the system's default devices, as far as the client knows them. */
  chosen: string[];
}

const none: ClientIds = { audioinput: [], audiooutput: [], videoinput: [], chosen: [] };

const PATIENCE_MS = 10_000;

async function ask(client: ClientDevices, skipClientIds: boolean): Promise<ClientIds> {
  // Needed even if the ids are not: before this call the browser tells no names of devices.
  await client.initSDK();
  if (skipClientIds) return none;
  const [microphones, speakers] = [await client.getMicList(), await client.getSpkList()];
  const idsOf = (table: typeof microphones): Ids => Object.entries(table).map(([name, { id }]) => [name, id]);
  return {
    audioinput: idsOf(microphones),
    audiooutput: idsOf(speakers),
    videoinput: (await client.getCameraList()).map(({ deviceName, deviceId }) => [deviceName, deviceId]),
    chosen: [...Object.values(microphones), ...Object.values(speakers)].flatMap(({ id, isDefault }) =>
      isDefault ? id : [],
    ),
  };
}

/** Returns no ids if the client fails or does not answer. The browser's own ids are enough to test a device. */
export async function clientIds(client: ClientDevices | undefined, skipClientIds: boolean): Promise<ClientIds> {
  if (!client) return none;
  let timer: number | undefined;
  const tooLate = new Promise<never>((_, fail) => {
    timer = window.setTimeout(() => fail(new Error('no answer')), PATIENCE_MS);
  });
  try {
    return await Promise.race([ask(client, skipClientIds), tooLate]);
  } catch (error) {
    console.warn('the client lists no devices', error);
    return none;
  } finally {
    clearTimeout(timer);
  }
}

/** The client's name for a device may be longer than the browser's, or the other way round. */
const isAlike = (name: string, label: string): boolean =>
  Boolean(name && label) && (name.includes(label) || label.includes(name));

/** Gives each of the client's ids to only one device, since two devices of the same model have the same name. */
function giveIds(devices: MediaDeviceInfo[], ids: Ids): Map<MediaDeviceInfo, string> {
  const left = [...ids];
  const given = new Map<MediaDeviceInfo, string>();
  const isSame = (name: string, label: string): boolean => name !== '' && name === label;
  for (const fits of [isSame, isAlike]) {
    for (const device of devices) {
      const place = given.has(device) ? -1 : left.findIndex(([name]) => fits(name, device.label));
      if (place >= 0) given.set(device, left.splice(place, 1)[0][1]);
    }
  }
  return given;
}

/** The browser lists the system's default devices a second time, under these ids. */
const ALIASES = ['default', 'communications'];

export function listDevices(found: MediaDeviceInfo[], ids: ClientIds, rememberedCamera: string | null): Devices {
  const entriesOf = (kind: MediaDeviceKind): DeviceEntry[] => {
    const devices = found.filter(
      (device) => device.kind === kind && !(kind !== 'videoinput' && ALIASES.includes(device.deviceId)),
    );
    const given = giveIds(devices, ids[kind]);
    return devices.map((device) => ({
      id: given.get(device) ?? device.deviceId,
      deviceId: device.deviceId,
      name: device.label,
      groupId: device.groupId,
    }));
  };
  const defaultOf = (kind: MediaDeviceKind, entries: DeviceEntry[]): string => {
    const alias = found.find((device) => device.kind === kind && device.deviceId === 'default');
    const chosen =
      entries.find(({ groupId }) => groupId === alias?.groupId) ?? entries.find(({ id }) => ids.chosen.includes(id));
    return chosen?.id ?? '';
  };
  const [micDevices, spkDevices, cameraDevices] = (['audioinput', 'audiooutput', 'videoinput'] as const).map(entriesOf);
  return {
    defaultMicId: defaultOf('audioinput', micDevices),
    defaultSpkId: defaultOf('audiooutput', spkDevices),
    defaultCameraId: rememberedCamera || (cameraDevices[0]?.id ?? ''),
    ...{ micDevices, spkDevices, cameraDevices },
  };
}
