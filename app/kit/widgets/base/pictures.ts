import { resolveImageUrl } from '../../resolveImageUrl';
import { settings } from '../settings';
import { define } from './registry';

export const AVATAR_DEFAULT = `https://${settings.staticHost}/korvani/stuwin/images/moren.png`;
/** The players show another default picture. */
export const PLAYER_AVATAR = `https://${settings.staticHost}/korvani/orvo/img/avatar_default.png`;

define('win-common:widget/common/krv-img-src/krv-img-src', () => ({
  krv_image_src: (source?: string | null) => resolveImageUrl(source),
  AVATAR_DEFAULT,
}));
