// The school's drawings, each under its name.
import { actions } from '../drawings/actions';
import { cakes, icons, tag } from '../drawings/marks';
import { portraits } from '../drawings/people';
import { banners, covers } from '../drawings/scenes';
import { colours } from '../drawings/shapes';
import { hosts } from '../names';
import { type Course, subjects, type Teacher, teachers } from '../world';
import type { Route } from './route';

const inks = { green: colours.green, orange: '#e06c00', grey: '#5b6b76', purple: colours.violet };

/**
 * Keys join a subject's id and an ink, such as `${id}-green`. `subjectTag` builds the same form,
 * so the two must change together.
 */
const tags = Object.fromEntries(
  Object.entries(subjects).flatMap(([subject, id]) =>
    Object.entries(inks).map(([ink, colour]) => [`${id}-${ink}`, tag(subject, colour)]),
  ),
);

const albums = { cakes, portraits, banners, covers, icons, tags, actions };

const pathOf = (album: string, name: string): string => `/pictures/${album}/${name}.svg`;

/**
 * The type ties a name to its album. Only `tags` accepts any string, because its keys are
 * computed.
 */
export const picture = <Album extends keyof typeof albums>(
  album: Album,
  name: keyof (typeof albums)[Album] & string,
): string => `https://${hosts.static}${pathOf(album, name)}`;

/**
 * Compares by identity, so the teacher must be the very object in `teachers`: a copy would not be
 * found. The types demand a portrait for each key there.
 */
export function portraitOf(teacher: Teacher): string {
  const names = Object.keys(teachers) as (keyof typeof teachers)[];
  return picture(
    'portraits',
    names.find((name) => teachers[name] === teacher)!,
  );
}

export const subjectTag = ({ subject }: Course, ink: keyof typeof inks): string =>
  picture('tags', `${subjects[subject]}-${ink}`);

const drawing = (path: string, body: string): Route => ({
  host: hosts.static,
  method: 'GET',
  path,
  // The type is SVG whatever the path ends in, since the avatars of `nobody` are drawings too,
  // under .png names.
  answer: () => ({ body, headers: { 'content-type': 'image/svg+xml', 'cache-control': 'max-age=3600' } }),
});

/** The pictures that pages show for people without a portrait. */
const nobody = ['/korvani/orvo/img/avatar_default.png', '/korvani/stuwin/images/moren.png'];

/**
 * Paths come from `pathOf`, as the addresses of `picture` do, so each address has its route.
 */
export const pictures: readonly Route[] = [
  ...Object.entries(albums).flatMap(([album, drawings]) =>
    Object.entries(drawings).map(([name, body]) => drawing(pathOf(album, name), body)),
  ),
  ...nobody.map((path) => drawing(path, portraits.boy)),
];
