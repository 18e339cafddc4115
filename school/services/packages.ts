// Packages of course-ware: zips that are named after their digest and served by two mirrors.
import { createHash } from 'node:crypto';
import { readdir, readFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { ZipFile } from 'yazl';
import { hosts } from '../names';
import type { Route } from './route';

/** Contents by their paths inside the package. */
export type PackageFiles = Readonly<Record<string, string | Buffer>>;

/** A package as it appears in a lesson's list. */
export interface PackageRecord {
  sourceType: number;
  digest: string;
  url: string;
  cdnUrlList: { url: string }[];
  /** Kilobytes. */
  resourceSize: number;
  tid?: number;
}

/** In the order in which clients try them. */
export const mirrors = [hosts.static, 'mirror.korvani.test'] as const;

const zips = new Map<string, Buffer>();

export const packagePath = ({ digest }: Pick<PackageRecord, 'digest'>): string => `/courseware/packages/${digest}.zip`;

/** The same files always give the same bytes, so that a client's cache stays valid when the school restarts. */
function zipOfFiles(files: PackageFiles): Promise<Buffer> {
  const zip = new ZipFile();
  const always = { mtime: new Date(2020, 0, 1), mode: 0o100644, forceDosTimestamp: true };
  for (const path of Object.keys(files).sort()) zip.addBuffer(Buffer.from(files[path]), path, always);
  zip.end();
  return buffer(zip.outputStream);
}

/** Returns all files below a folder, such as a built page application. */
export async function filesOf(folder: string): Promise<PackageFiles> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const paths = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name));
  const named = async (path: string) => [relative(folder, path).replaceAll('\\', '/'), await readFile(path)] as const;
  return Object.fromEntries(await Promise.all(paths.map(named)));
}

/** Serves files as a package from now on, or a zip as it is. Returns the package's record. */
export async function publish(
  sourceType: number,
  content: PackageFiles | Buffer,
  tid?: number,
): Promise<PackageRecord> {
  const zip = Buffer.isBuffer(content) ? content : await zipOfFiles(content);
  const digest = createHash('md5').update(zip).digest('hex');
  zips.set(packagePath({ digest }), zip);
  const cdnUrlList = mirrors.map((host) => ({ url: `https://${host}${packagePath({ digest })}` }));
  const record = { sourceType, digest, url: cdnUrlList[0].url, cdnUrlList, resourceSize: Math.ceil(zip.length / 1024) };
  return tid === undefined ? record : { ...record, tid };
}

/** The skin of the class room: its colours under the name "theme", and the picture "background". */
export const roomSkin = (): Promise<PackageRecord> =>
  publish(11, {
    'skin/theme.json': JSON.stringify({ name: '青草地', accent: '#1fa372', ground: '#eef8f2' }),
    'skin/images/background.svg':
      '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1600 900" preserveAspectRatio="xMidYMax slice">' +
      '<path fill="#eef8f2" d="M0 0h1600v900H0z"/><circle cx="1380" cy="150" r="80" fill="#fdf1c7"/>' +
      '<path fill="#d9f0e2" d="M0 720q400-160 800-20t800-60v260H0z"/>' +
      '<path fill="#c3e6d2" d="M0 820q500-110 950-10t650-20v110H0z"/></svg>',
  });

export const packages: readonly Route[] = mirrors.map((host) => ({
  host,
  method: 'GET',
  path: /^\/courseware\/packages\//,
  answer: ({ path }) => (zips.has(path) ? { body: zips.get(path) } : { status: 404, body: 'No such package' }),
}));
