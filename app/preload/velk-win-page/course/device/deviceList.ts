// One list of devices out of two: the browser's, with which a page captures, and the client's, whose ids the system takes.

export interface DeviceEntry {
  /** The client's id, or the browser's where the client does not know the device. */
  id: string;
  /** The browser's. */
  deviceId: string;
  name: string;
  groupId: string;
}

export interface Devices {
  /** Empty when there is none, as the other two. */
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
type ClientIds = Record<'audioinput' | 'audiooutput' | 'videoinput', Ids>;

const none: ClientIds = { audioinput: [], audiooutput: [], videoinput: [] };

const PATIENCE_MS = 10_000;

async function ask(client: ClientDevices, skipClientIds: boolean): Promise<ClientIds> {
  // Also where the ids are not wanted: before this the browser names no device.
  await client.initSDK();
  if (skipClientIds) return none;
  const idsOf = (table: Record<string, { id: string }>): Ids =>
    Object.entries(table).map(([name, { id }]) => [name, id]);
  return {
    audioinput: idsOf(await client.getMicList()),
    audiooutput: idsOf(await client.getSpkList()),
    videoinput: (await client.getCameraList()).map(({ deviceName, deviceId }) => [deviceName, deviceId]),
  };
}

/** None where the client fails or does not answer: the browser's own ids still serve to test a device. */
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

/** The client may name a device at greater length than the browser, or the other way round. */
function idOf({ label, deviceId }: MediaDeviceInfo, ids: Ids): string {
  const isAlike = ([name]: Ids[number]) => label && name && (name.includes(label) || label.includes(name));
  const [, id] = ids.find(([name]) => name && name === label) ?? ids.find(isAlike) ?? [];
  return id ?? deviceId;
}

/** Under these ids the browser lists the system's choices a second time. */
const ALIASES = ['default', 'communications'];

export function listDevices(found: MediaDeviceInfo[], ids: ClientIds, rememberedCamera: string | null): Devices {
  const entriesOf = (kind: MediaDeviceKind): DeviceEntry[] =>
    found
      .filter((device) => device.kind === kind && !(kind !== 'videoinput' && ALIASES.includes(device.deviceId)))
      .map((device) => ({
        id: idOf(device, ids[kind]),
        deviceId: device.deviceId,
        name: device.label,
        groupId: device.groupId,
      }));
  const defaultOf = (kind: MediaDeviceKind, entries: DeviceEntry[]): string => {
    const alias = found.find((device) => device.kind === kind && device.deviceId === 'default');
    return entries.find(({ groupId }) => groupId === alias?.groupId)?.id ?? '';
  };
  const [micDevices, spkDevices, cameraDevices] = (['audioinput', 'audiooutput', 'videoinput'] as const).map(entriesOf);
  return {
    defaultMicId: defaultOf('audioinput', micDevices),
    defaultSpkId: defaultOf('audiooutput', spkDevices),
    defaultCameraId: rememberedCamera || (cameraDevices[0]?.id ?? ''),
    ...{ micDevices, spkDevices, cameraDevices },
  };
}
