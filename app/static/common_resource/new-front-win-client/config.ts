import { GO_CLASSROOM_TYPE } from '@kit/playback/lessons';
import { getUrlParam } from '@kit/query';

type Client = NonNullable<Window['KCefClient']>;

function substitute(): Pick<Client, 'invokeMethod' | 'addEventListener' | 'removeEventListener'> {
  console.warn('KCefClient is undefined');
  const nothing = (): void => undefined;
  return { invokeMethod: nothing, addEventListener: nothing, removeEventListener: nothing };
}

const player = (name: string): string =>
  `${location.origin}/elearning/course/${name}?os=stuwin&env=${getUrlParam('env') || 'prod'}`;

export const config = {
  KCefClient: window.KCefClient ?? substitute(),
  /** The client recognises these two addresses by their names and opens its own players. */
  OFFLINE_VOD_URL: player('local_videoplayer'),
  OFFLINE_VOD_URL_TSS: player('local_videoplayer_tss'),
  /** The path is relative to the folder of the built-in pages. */
  OFFLINE_MIX_URL: 'file:///common_resource/mix-room-local/room.html',
  GO_CLASSROOM_TYPE,
} as const;
