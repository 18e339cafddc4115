import type { PageMessenger } from '../../sharedIPC/messenger';
import { write } from '../pageConsole';
import { mediaFacts, type MediaRequests } from './mainProcess';
import { KrvDefine } from './native/define';
import { nativeDevices } from './native/devices';
import { nativePlayers } from './native/players';
import { createPlayerRender } from './native/render';
import { wrapPlayers } from './wrappers';

export function createKrvPlayer(client: PageMessenger, requests: MediaRequests) {
  const facts = mediaFacts(client);
  write('node-player isMac', facts.isMac);
  const native = nativePlayers(client);
  const { KrvLiveClient, KrvMediaPlayer, KrvMediaPlayerNew } = wrapPlayers(native, facts, requests);
  return {
    createPlayerRender,
    KrvMediaPlayer: facts.isMac ? KrvMediaPlayerNew : KrvMediaPlayer,
    KrvLiveClient,
    KrvMediaPlayerNew,
    KrvDefine,
    KrvConfig: { mediaLogPath: facts.logsPath, liveLogPath: facts.logsPath, liveRecordPath: 'C:/records/' },
    /** The native classes without the client's configuration. */
    Player: {
      KrvLiveClient: native.KrvLiveClient,
      KrvMediaPlayer: native.KrvMediaPlayer,
      ...nativeDevices(client),
      createPlayerRender,
      KrvDefine,
    },
  };
}

export type KrvPlayer = ReturnType<typeof createKrvPlayer>;

let ofPage: KrvPlayer | undefined;

/** Returns the page's only bundle. It is made on first use: few pages play, and making it asks the main process. */
export const krvPlayerOf = (client: PageMessenger, requests: MediaRequests): KrvPlayer =>
  (ofPage ??= createKrvPlayer(client, requests));
