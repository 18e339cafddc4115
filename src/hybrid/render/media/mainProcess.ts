import { MediaChannel, type MediaFacts, type MediaServices } from '../../sharedIPC/media';
import type { PageMessenger } from '../../sharedIPC/messenger';

export const mediaFacts = (client: PageMessenger): MediaFacts => client.callSync(MediaChannel.FACTS) as MediaFacts;

export const askMedia = <Name extends keyof MediaServices>(
  client: PageMessenger,
  name: Name,
  ...argument: Parameters<MediaServices[Name]>
) => client.invoke(MediaChannel.SERVICE, name, ...argument) as ReturnType<MediaServices[Name]>;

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
