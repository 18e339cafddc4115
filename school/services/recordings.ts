import { playlistOf, segmentsOf, type VideoName, videos } from '../media/videos';
import { notes, playlistUrl, streamUrl, videoBase } from '../recordings';
import type { Route } from './route';

/** The form in which clients download playlists: a mark, and on the next line the text in Base64. */
export const encodedPlaylist = (plain: string): string => `#KRVLIST\n${Buffer.from(plain).toString('base64')}\n`;

function file(url: string, type: string, body: string | Buffer): Route {
  const { host, pathname } = new URL(url);
  return { host, method: 'GET', path: pathname, answer: () => ({ body, headers: { 'content-type': type } }) };
}

function routesOf(video: VideoName): Route[] {
  const base = videoBase(video);
  const playlist = playlistOf(video, base);
  return [
    file(playlistUrl(video), 'text/plain', encodedPlaylist(playlist)),
    file(streamUrl(video), 'application/vnd.apple.mpegurl', playlist),
    ...segmentsOf(video).map(({ name, content }) => file(base + name, 'video/mp2t', content)),
  ];
}

/** The files of the recorded lessons. */
export const recordings: readonly Route[] = [
  ...(Object.keys(videos) as VideoName[]).flatMap(routesOf),
  file(notes.url, 'text/plain; charset=utf-8', notes.content),
];
