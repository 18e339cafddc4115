// Front-end modules that clients keep on disk: their list, their packages, and the same files online.
import { createHash } from 'node:crypto';
import { extname } from 'node:path';
import { contentType } from 'mime-types';
import { Header } from 'tar';
import type { Answer } from '../answers';
import { hosts } from '../names';
import type { Route } from './route';

/** The path below which the modules' files are online. */
export const MODULE_PREFIX = '/static/hy';

export interface ModulePackage {
  name: string;
  /** Identifies the version. It changes with the content. */
  hash: string;
  /** Contents by their paths inside the module. */
  files: Readonly<Record<string, string | Buffer>>;
}

const BLOCK = 512;

function tarEntry(path: string, content: Buffer): Buffer {
  const header = Buffer.alloc(BLOCK);
  new Header({ path, size: content.length, mode: 0o644, type: 'File', mtime: new Date(0) }).encode(header);
  return Buffer.concat([header, content, Buffer.alloc((BLOCK - (content.length % BLOCK)) % BLOCK)]);
}

/** Returns the package's archive, with everything in one folder that has the module's name. */
export function packageArchive({ name, files }: Pick<ModulePackage, 'name' | 'files'>): Buffer {
  const entries = Object.entries(files).map(([path, content]) => tarEntry(`${name}/${path}`, Buffer.from(content)));
  return Buffer.concat([...entries, Buffer.alloc(2 * BLOCK)]);
}

export function modulePackage(name: string, files: ModulePackage['files']): ModulePackage {
  const hash = createHash('md5').update(packageArchive({ name, files })).digest('hex').slice(0, 12);
  return { name, hash, files };
}

export const archivePath = ({ name, hash }: ModulePackage): string => `/talvik/packages/${name}-${hash}.tar`;

/** The module service's answer if there are these modules. */
export const announcement = (modules: readonly ModulePackage[]): Answer => ({
  body: {
    errNo: 0,
    data: {
      host: `https://${hosts.static}`,
      prefix_path: MODULE_PREFIX,
      modules: modules.map((module, index) => ({
        name: module.name,
        priority: index,
        host: `https://${hosts.static}`,
        prefix_path: MODULE_PREFIX,
        routes: Object.keys(module.files)
          .filter((path) => path.endsWith('.html'))
          .map((path) => `/${module.name}/${path}`),
        resources: { hash: module.hash, url: `https://${hosts.static}${archivePath(module)}` },
      })),
    },
  },
});

/**
 * Answers with a file of a module. Browsers may keep all files but the pages, since they are named after their content.
 */
export function moduleFile({ files }: ModulePackage, path: string): Answer {
  if (!Object.hasOwn(files, path)) return { status: 404, body: `Not in the module: ${path}` };
  const caching = /-[\w-]{8}\.\w+$/.test(path) ? 'max-age=31536000, immutable' : 'no-cache';
  return { body: files[path], headers: { 'content-type': contentType(extname(path)) || '', 'cache-control': caching } };
}

/** All routes of a package: its archive and its files. */
export const packageRoutes = (module: ModulePackage): Route[] => [
  { host: hosts.static, method: 'GET', path: archivePath(module), answer: () => ({ body: packageArchive(module) }) },
  ...Object.keys(module.files).map((path) => ({
    host: hosts.static,
    method: 'GET',
    path: `${MODULE_PREFIX}/${module.name}/${path}`,
    answer: () => moduleFile(module, path),
  })),
];
