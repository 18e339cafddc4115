import type { MediaFacts, PrivateMessenger, Sent } from '../../sharedIPC/privateChannels';

export const mediaFacts = (client: PrivateMessenger): MediaFacts => client.callSync('media/facts');

type Service = 'processId' | 'soundDeviceIds' | 'getVolume' | 'setDefaultMic' | 'setDefaultSpk';

export const askMedia = <Name extends Service>(
  client: PrivateMessenger,
  name: Name,
  ...argument: Sent<`media/${Name}`, 'asked'>
) => client.invoke(`media/${name}`, ...argument);

/** The requests of the page that players and the AI library use. */
export type MediaRequests = Record<
  'getPCPathConfig' | 'executeMethod' | 'getMemoryData' | 'setMemoryData' | 'markPoint' | 'downloadFile',
  (...args: unknown[]) => unknown
>;

/** The client's folders by their names. Empty if the request has failed. */
export type PathTable = Partial<Record<string, string>>;

export const pathTable = async (requests: MediaRequests): Promise<PathTable> =>
  (await requests.getPCPathConfig()) ?? {};

/** Returns a value from the main process's memory, or "" if there is none. */
export const memoryText = async (requests: MediaRequests, key: string): Promise<string> =>
  String(((await requests.getMemoryData(key)) as string | number | undefined) ?? '');
