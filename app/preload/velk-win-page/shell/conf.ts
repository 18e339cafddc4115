import { getCurrentScope, onScopeDispose } from 'vue';
import type { RepliesV1, ReplyNameV1 } from '@/hybrid/sharedIPC/v1/methods';
import { getUrlParam } from '@kit/query';
import AVATAR_DEFAULT from './pictures/avatar.svg';

type PageApi = NonNullable<Window['KCefClient']>;

/** Outside the client the pages still show; what they ask of it is lost. */
function silentSubstitute(): PageApi {
  console.error('KCefClient is missing: the page does not run in the client');
  const nothing = (): void => undefined;
  return {
    invokeMethod: nothing,
    addEventListener: nothing,
    removeEventListener: nothing,
    FileManager: class {},
    LectureDownloadManager: class {},
    currentWindow: { on: nothing, once: nothing, addListener: nothing, removeListener: nothing },
    IdeBvSDK: {},
  } as unknown as PageApi;
}

const player = (name: string): string =>
  `${location.origin}/elearning/course/${name}?os=stuwin&env=${encodeURIComponent(getUrlParam('env') || 'prod')}`;

export const conf = {
  KCefClient: window.KCefClient ?? silentSubstitute(),
  VOD_URL: player('videoplayer'),
  OFFLINE_VOD_URL: player('local_videoplayer'),
  OFFLINE_VOD_URL_TSS: player('local_videoplayer_tss'),
  OFFLINE_MIX_URL: 'file:///common_resource/mix-room-local/room.html',
  GO_CLASSROOM_TYPE: { commonLiving: 0, commonPlayback: 1, mvpLiving: 2, mvpPlayBack: 3 },
  MIN_WIDTH: 1070,
  MIN_HEIGHT: 680,
  AVATAR_DEFAULT,
} as const;

/** Hears a reply or an event of the client: until the component ends, or outside of one for the life of the page. */
export function onHost<Name extends ReplyNameV1>(name: Name, listener: (payload: RepliesV1[Name]) => void): void {
  const hear = (payload: unknown): void => listener(payload as RepliesV1[Name]);
  conf.KCefClient.addEventListener(name, hear);
  if (getCurrentScope()) onScopeDispose(() => conf.KCefClient.removeEventListener(name, hear));
}

/** Asks the client for something, and gives the first answer of that name. */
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
