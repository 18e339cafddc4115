import type { PageMessenger } from '../../../sharedIPC/messenger';
import { write } from '../../pageConsole';
import { askMedia } from '../mainProcess';
import { type PlayerId, StreamPlayer } from './StreamPlayer';

/** Only records the configuration, since pages give the addresses of their streams. */
function configure(what: string, config: unknown): number {
  write(`[native player] ${what}`, JSON.stringify(config));
  return 0;
}

/** The classes that the wrappers extend. They decode in the page, so their process id is the page's. */
export function nativePlayers(client: PageMessenger) {
  const processId = (): Promise<number> => askMedia(client, 'processId');

  class MediaPlayer extends StreamPlayer {
    /** 0 is success. */
    async setupPlayerSdk(...[config]: unknown[]): Promise<number> {
      return configure('setupPlayerSdk', config);
    }

    cleanupPlayerSdk(): void {
      this.stop();
      this.removeAllListeners();
    }
  }

  class KrvMediaPlayer extends MediaPlayer {
    getCurrentProcessId(): Promise<number> {
      return processId();
    }
  }

  class OlderMediaPlayer extends MediaPlayer {
    krvGetCurrentProcessId(): Promise<number> {
      return processId();
    }

    prepareAndPlay(id: PlayerId, address: string, autoPlay = true, _options?: object): void {
      this.pullAndPlay(id, { cdn_url: address });
      if (!autoPlay) this.pause();
    }
  }

  /** Plays live playlists. A browser cannot reach the servers that need the token, so it is not used. */
  class KrvLiveClient extends StreamPlayer {
    async initClient(appId: string, _token: string, config?: object): Promise<number> {
      return configure(`initClient ${appId}`, config);
    }

    getCurrentProcessId(): Promise<number> {
      return processId();
    }
  }

  return { KrvMediaPlayer, OlderMediaPlayer, KrvLiveClient };
}

export type NativePlayers = ReturnType<typeof nativePlayers>;
