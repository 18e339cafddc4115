// Pictures come as addresses or as ids; an id tells the host that keeps it.
import { settings } from '../settings';
import { define } from './registry';

export const AVATAR_DEFAULT = `https://${settings.staticHost}/korvani/stuwin/images/moren.png`;
/** The players have one of their own. */
export const PLAYER_AVATAR = `https://${settings.staticHost}/korvani/orvo/img/avatar_default.png`;

const isAddress = (text: string): boolean => /^(https?:\/\/|data:)|\.(jpe?g|png|gif|bmp)$/i.test(text);

function hostOf(id: string): string {
  if (id.startsWith('qa_')) return settings.testImageHost;
  const [, digits] = /^krv(\d+)_/.exec(id) ?? [];
  return digits ? settings.numberedImageHost(digits) : settings.imageHost;
}

export function krv_image_src(source?: string | null): string {
  if (!source) return '';
  return isAddress(source) ? source : `${hostOf(source)}${source}.jpg`;
}

define('win-common:widget/common/krv-img-src/krv-img-src', () => ({ krv_image_src, AVATAR_DEFAULT }));
