// The format in which lesson playlists are sent and stored. The demo school uses this file too, so it imports nothing.

export interface Playlist {
  content: string;
  /** "NAME.m3u8" */
  filename: string;
}

const mark = '#KRVLIST';

export const encodeM3u8 = ({ content }: Playlist): string => `${mark}\n${Buffer.from(content).toString('base64')}\n`;

/** Throws for anything but an encoded playlist. */
export function decodeM3u8({ content, filename }: Playlist): string {
  const [first, body = ''] = content.split(/\r?\n/);
  if (first !== mark) throw new Error(`${filename} is no encoded playlist`);
  return Buffer.from(body, 'base64').toString();
}
