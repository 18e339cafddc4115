// What depends on where the page runs: the client around it, and the school's hosts.
import { getUrlParam } from '@kit/query';
import { LOG_URL } from '@kit/widgets/base/log';
import { PLAYER_AVATAR } from '@kit/widgets/base/pictures';
import { define } from '@kit/widgets/base/registry';
import { settings } from '@kit/widgets/settings';

/** The page API. In a plain browser its methods do nothing. */
type Client = Pick<NonNullable<typeof window.KCefClient>, 'invokeMethod' | 'addEventListener'>;

function substitute(): Client {
  console.warn('KCefClient is undefined');
  return { invokeMethod: () => undefined, addEventListener: () => undefined };
}

export const client: Client = window.KCefClient ?? substitute();

define('win-client-player:widget/common/config/config', () => ({
  KCefClient: client,
  IMG_DEFAULT_HOST: settings.imageHost,
  IMG_TEST_HOST: settings.testImageHost,
  AVATAR_DEFAULT: PLAYER_AVATAR,
  VOD_URL: `${location.origin}/elearning/course/videoplayer?os=stuwin&env=${getUrlParam('env') ?? 'prod'}`,
  HOST: `//${location.host}`,
  LOG_URL,
}));
