import type { MediaFacts, PrivateMessenger, Sent } from '../../sharedIPC/privateChannels';

export const mediaFacts = (client: PrivateMessenger): MediaFacts => client.callSync('media/facts');

type Service = 'processId' | 'soundDeviceIds' | 'getVolume' | 'setDefaultMic' | 'setDefaultSpk';

export const askMedia = <Name extends Service>(
  client: PrivateMessenger,
  name: Name,
  ...argument: Sent<`media/${Name}`, 'asked'>
) => client.invoke(`media/${name}`, ...argument);

/** The page's common requests that players and the AI library make. */
export type MediaRequests = Record<
  'getPCPathConfig' | 'executeMethod' | 'getMemoryData' | 'setMemoryData' | 'markPoint' | 'downloadFile',
  (...args: unknown[]) => unknown
>;

/** The client's folders by their names; none when the request has failed. */
export type PathTable = Partial<Record<string, string>>;

export const pathTable = async (requests: MediaRequests): Promise<PathTable> =>
  (await requests.getPCPathConfig()) ?? {};

/** A value in the main process's memory; the empty text when there is none. */
export const memoryText = async (requests: MediaRequests, key: string): Promise<string> =>
  String(((await requests.getMemoryData(key)) as string | number | undefined) ?? '');
