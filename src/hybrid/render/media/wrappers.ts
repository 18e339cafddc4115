/*
 * Builds three player classes on top of the native ones, all sharing one stream set-up. Each
 * set-up method first waits for the server addresses and log paths, then merges them with the
 * client's facts and versions into one record, logs it and hands it to the native method.
 * KrvMediaPlayerNew also keeps the lesson's qualities, positions and paths from its set-up. Its
 * later play calls build their parameters from these, so setupPlayerSdk has to come before
 * startPlay, switchDefinition and replay.
 */
import type { MediaFacts } from '../../sharedIPC/privateChannels';
import { write } from '../pageConsole';
import { type MediaRequests, type PathTable, pathTable } from './mainProcess';
import type { NativePlayers } from './native/players';
import type { PlayerId, PlayerOptions, PlayParams } from './native/StreamPlayer';
import { type Servers, streamSetup } from './streamSetup';

/** One quality of a lesson's stream. */
export interface Definition {
  clarity: string;
  urls: string[];
}

interface StartOptions {
  stream_name: string;
  start_pos?: number;
  current_pos_interval?: number;
}

type Id = string | number;

const REPORT_EVERY_MS = 1000;

/** The native classes, set up with the client's configuration. The order of the fields in the records is fixed. */
export function wrapPlayers(native: NativePlayers, facts: MediaFacts, requests: MediaRequests) {
  const setup = streamSetup(facts, requests);
  const { device, disableEncryplog } = facts;

  /** There is one for each page. */
  class KrvLiveClient extends native.KrvLiveClient {
    /**
     * The class is created anew by each call of wrapPlayers, so this instance is shared only
     * within one such call.
     */
    static instance?: KrvLiveClient;

    constructor(options?: PlayerOptions) {
      super(options);
      // An object returned from a constructor takes the place of `this`, so a later `new` yields
      // the first instance. Its options go to the native constructor of the discarded object, and
      // the process is not registered again.
      if (KrvLiveClient.instance) return KrvLiveClient.instance;
      KrvLiveClient.instance = this;
      void setup.registerProcess(this.getCurrentProcessId());
    }

    getApiServer(): Promise<Servers> {
      return setup.servers();
    }

    /**
     * The caller's config is spread last, so its fields win over all that are set here: a config
     * of { net_type: 'cable' } replaces 'wifi'. If the servers or paths cannot be had, the promise
     * rejects before the native client is touched.
     */
    override async initClient(appId: string, token: string, config?: object): Promise<number> {
      const servers = await this.getApiServer();
      const built = {
        role_tag: 'audience',
        device,
        source: setup.source,
        net_type: 'wifi',
        app_name: facts.appOs,
        log_path: (await pathTable(requests)).APP_MEDIA_LOG_PATH,
        disableEncryplog,
        ...setup.versions,
        api_server: servers.main,
        recordStartServer: servers.main,
        msg_http_server: servers.message,
        ...config,
      };
      write('KrvLiveClient apiServer ', ...[servers, config, built].map((record) => JSON.stringify(record)));
      return super.initClient(appId, token, built);
    }

    initSdk(appId: string, token: string, config?: object): Promise<number> {
      return this.initClient(appId, token, config);
    }
  }

  class KrvMediaPlayer extends native.OlderMediaPlayer {
    getApiServer(): Promise<Servers> {
      return setup.servers();
    }

    async getMediaUseRtcAudio(): Promise<unknown> {
      return setup.usesRtcAudio();
    }

    /**
     * Takes separate arguments but gives the native method a single record. An empty appId counts
     * as missing and falls back to facts.appOs.
     */
    override async setupPlayerSdk(lessonId: Id, uid: Id, appId?: string): Promise<number> {
      const servers = await this.getApiServer();
      const paths = await pathTable(requests);
      const built = {
        lessonId,
        uid,
        useWebrtcAudio: await this.getMediaUseRtcAudio(),
        logPath: paths.APP_LOG_PATH,
        apiServer: servers.main,
        appId: appId || facts.appOs,
        ...setup.versions,
      };
      write('setupPlayerSdk', JSON.stringify(built));
      // Not waited for, so the native set-up starts whether or not the registration has finished.
      void setup.registerProcess(this.krvGetCurrentProcessId());
      return super.setupPlayerSdk(built);
    }
  }

  class KrvMediaPlayerNew extends native.KrvMediaPlayer {
    /**
     * Keyed by the clarity as text, so that a number and its text find the same entry.
     */
    #definitions = new Map<string, Definition>();
    #definition = '';
    #positions: unknown[] = [];
    /**
     * Empty until setupPlayerSdk has looked the paths up. reset() leaves it as it is.
     */
    #paths: PathTable = {};

    getApiServer(): Promise<Servers> {
      return setup.servers(facts.defaultStreamServer);
    }

    async getMediaUseRtcAudio(): Promise<unknown> {
      return setup.usesRtcAudio();
    }

    getEnableCache(): unknown {
      return setup.cacheSwitch();
    }

    /**
     * setupPlayerSdk calls this first, so that no quality or position of the previous lesson is
     * left for the next.
     */
    reset(): void {
      this.#definitions.clear();
      this.#positions = [];
      this.#definition = '';
    }

    /**
     * The arguments stay together as one tuple so that the whole call can be logged beside the
     * record built from it.
     */
    override async setupPlayerSdk(
      ...args: [
        lessonId: Id,
        uid: Id,
        appId?: string,
        urlList?: Definition[],
        positions?: unknown[],
        definition?: string,
      ]
    ): Promise<number> {
      const [lessonId, uid, appId, urlList, positions, definition] = args;
      this.reset();
      // Stored before the first await, so the qualities are in place while the servers are still
      // being looked up. If two entries have the same clarity, the later one wins.
      for (const entry of urlList ?? []) this.#definitions.set(String(entry.clarity), entry);
      if (positions) this.#positions = positions;
      this.#definition = definition ?? '';
      const servers = await this.getApiServer();
      this.#paths = await pathTable(requests);
      const built = {
        uid,
        room_id: lessonId,
        log_path: this.#paths.APP_MEDIA_LOG_PATH,
        disableEncryplog,
        api_server: servers.main,
        appId: appId || facts.appOs,
        ...setup.versions,
        app_name: facts.appName,
        net_type: 'wifi',
        device,
        source: setup.source,
      };
      write('setupPlayerSdk', JSON.stringify(built), JSON.stringify(args));
      void setup.registerProcess(this.getCurrentProcessId());
      return super.setupPlayerSdk(built);
    }

    /**
     * Plays one given address from the start and needs no stored qualities. The further arguments
     * are only logged.
     */
    async prepareAndPlay(id: PlayerId, address: string, ...others: unknown[]): Promise<void> {
      write('prepareAndPlay--pullAndPlay', JSON.stringify([id, address, ...others]));
      this.pullAndPlay(id, {
        protocol: 'player',
        start_pos: 0,
        cdn_url: address,
        current_pos_interval: REPORT_EVERY_MS,
        ...this.#buffering(),
      });
    }

    async startPlay(options: StartOptions): Promise<void> {
      // Missing values become 0 for the position and 1000 for the interval. If the current quality
      // is unknown, this throws, the promise rejects and nothing is played.
      const params = this.#params(options.start_pos, options.current_pos_interval);
      write('startPlay', JSON.stringify(options), JSON.stringify(params));
      this.pullAndPlay(options.stream_name, params);
    }

    /**
     * With autoPlay false, the quality is only remembered for the next startPlay or replay, though
     * an unknown one still rejects. Without start_pos, position 0 is sent, not the current one.
     */
    async switchDefinition(definition: string, start_pos?: number, autoPlay = true): Promise<void> {
      this.#definition = definition;
      const params = this.#params(start_pos);
      if (autoPlay) this.playAgain(params);
    }

    async replay(start_pos?: number): Promise<void> {
      this.playAgain(this.#params(start_pos));
    }

    /** The parameters for the current quality. */
    #params(start_pos = 0, current_pos_interval = REPORT_EVERY_MS): PlayParams {
      const entry = this.#definitions.get(String(this.#definition));
      if (!entry) throw new Error(`no addresses for the definition "${this.#definition}"`);
      return {
        protocol: 'player',
        start_pos,
        cdn_url_list: entry.urls,
        current_pos_interval,
        ai_postion_vector: this.#positions,
        ...this.#buffering(),
      };
    }

    /**
     * Read at each play, so the cache switch is asked again each time.
     */
    #buffering() {
      return { m3u8_dir_path: this.#paths.APP_VIDEO_BUFFER_PATH, cacheEnable: this.getEnableCache() };
    }
  }

  return { KrvLiveClient, KrvMediaPlayer, KrvMediaPlayerNew };
}
