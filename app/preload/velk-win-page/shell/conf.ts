import { getCurrentScope, onScopeDispose } from 'vue';
import type { RepliesV1, ReplyNameV1 } from '@/hybrid/sharedIPC/v1/methods';
import { GO_CLASSROOM_TYPE } from '@kit/playback/lessons';
import { getUrlParam } from '@kit/query';
import AVATAR_DEFAULT from './pictures/avatar.svg';

/** What other clients offer to this application as well. This client has none of it. */
interface OfOtherClients {
  /** Shows web pages in the window's own view, below the header. */
  IdeBvSDK?: {
    loadURLByCurrentBV?(url: string): void;
    triggerCurrentBVClose?(): void;
    afterCurrentBVClose?(callback: () => void): void;
  };
  /** Where the pages are that are addressed as "krv:/page/NAME". `routes` has the exceptions, by their addresses. */
  routingMap?: {
    host: string;
    prefix_path: string;
    routes: Record<string, { host?: string; prefix_path?: string; value: string }>;
  };
}

type OwnClient = NonNullable<Window['KCefClient']>;
/** Earlier clients lack this method. */
type Newer = 'whenSenderMayCall';
type PageApi = Omit<OwnClient, Newer> & Partial<Pick<OwnClient, Newer>> & OfOtherClients;

/** Has every method. Each returns the object itself, since pages chain some calls. An `await` of it never ends. */
class SilentObject {
  constructor() {
    const silent: object = new Proxy(this, { get: () => () => silent });
    return silent;
  }
}

/** Lets the pages run outside the client. Their requests to it do nothing, and get no answer. */
function silentSubstitute(): PageApi {
  console.error('KCefClient is missing: the page does not run in the client');
  const nothing = (): void => undefined;
  return {
    invokeMethod: nothing,
    addEventListener: nothing,
    removeEventListener: nothing,
    FileManager: SilentObject,
    LectureDownloadManager: SilentObject,
    currentWindow: new SilentObject(),
    whenSenderMayCall: () => new Promise(nothing),
    IdeBvSDK: {},
  } as unknown as PageApi;
}

const player = (name: string): string =>
  `${location.origin}/elearning/course/${name}?os=stuwin&env=${encodeURIComponent(getUrlParam('env') || 'prod')}`;

const KCefClient: PageApi = window.KCefClient ?? silentSubstitute();

export const conf = {
  KCefClient,
  VOD_URL: player('videoplayer'),
  OFFLINE_VOD_URL: player('local_videoplayer'),
  OFFLINE_VOD_URL_TSS: player('local_videoplayer_tss'),
  OFFLINE_MIX_URL: 'file:///common_resource/mix-room-local/room.html',
  GO_CLASSROOM_TYPE,
  MIN_WIDTH: 1070,
  MIN_HEIGHT: 680,
  AVATAR_DEFAULT,
} as const;

/** Listens for a reply or an event of the client until the component ends. Outside a component it never stops. */
export function onHost<Name extends ReplyNameV1>(name: Name, listener: (payload: RepliesV1[Name]) => void): void {
  const hear = (payload: unknown): void => listener(payload as RepliesV1[Name]);
  conf.KCefClient.addEventListener(name, hear);
  if (getCurrentScope()) onScopeDispose(() => conf.KCefClient.removeEventListener(name, hear));
}

/** Sends a request to the client, and returns the first reply that has the name `answer`. */
export function askHost<Name extends ReplyNameV1>(
  request: Parameters<PageApi['invokeMethod']>[0],
  answer: Name,
): Promise<RepliesV1[Name]> {
  return new Promise((done) => {
    const hear = (payload: unknown): void => {
      conf.KCefClient.removeEventListener(answer, hear);
      done(payload as RepliesV1[Name]);
    };
    conf.KCefClient.addEventListener(answer, hear);
    conf.KCefClient.invokeMethod(request);
  });
}
