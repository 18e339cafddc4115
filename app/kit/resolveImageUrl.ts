import { settings } from './settings';

/** Returns a picture's address. Services send either the address or an id, whose prefix tells the picture's host. */
export function resolveImageUrl(name: string | null | undefined, defaultHost = ''): string {
  if (!name) return '';
  if (/^(https?:\/\/|data:)/.test(name) || /\.(jpe?g|png|gif|bmp)$/i.test(name)) return name;
  const [prefix, digits] = /^(?:qa|krv(\d*))_/.exec(name) ?? [];
  let host = prefix ? settings.imageHost : defaultHost || settings.imageHost;
  if (prefix === 'qa_') host = settings.testImageHost;
  if (digits) host = settings.numberedImageHost(digits);
  return `${host}${name}.jpg`;
}
