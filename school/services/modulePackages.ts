// Front-end modules that clients keep on disk: which there are, their packages, and the same files online.
import { createHash } from 'node:crypto';
import { Header } from 'tar';
import type { Answer } from '../answers';
import { hosts } from '../names';
import type { Route } from './route';

/** Below it lie the modules' files online. */
export const MODULE_PREFIX = '/fe/modules';

export interface ModulePackage {
  name: string;
  /** Names the version; another content has another. */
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

/** The package's archive, with everything in one folder of the module's name. */
export function packageArchive({ name, files }: Pick<ModulePackage, 'name' | 'files'>): Buffer {
  const entries = Object.entries(files).map(([path, content]) => tarEntry(`${name}/${path}`, Buffer.from(content)));
  return Buffer.concat([...entries, Buffer.alloc(2 * BLOCK)]);
}

export function modulePackage(name: string, files: ModulePackage['files']): ModulePackage {
  const hash = createHash('md5').update(packageArchive({ name, files })).digest('hex').slice(0, 12);
  return { name, hash, files };
}

export const archivePath = ({ name, hash }: ModulePackage): string => `/talvik/packages/${name}-${hash}.tar`;

/** What the module service says when there are these modules. */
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

const types: Readonly<Record<string, string>> = {
  html: 'text/html; charset=utf-8',
  js: 'text/javascript',
  css: 'text/css',
  svg: 'image/svg+xml',
};

const online = ({ name, files }: ModulePackage): Route[] =>
  Object.entries(files).map(([path, body]) => ({
    host: hosts.static,
    method: 'GET',
    path: `${MODULE_PREFIX}/${name}/${path}`,
    answer: () => ({ body, headers: { 'content-type': types[path.split('.').at(-1)!] ?? 'application/octet-stream' } }),
  }));

/** All routes of a package: its archive and its files. */
export const packageRoutes = (module: ModulePackage): Route[] => [
  { host: hosts.static, method: 'GET', path: archivePath(module), answer: () => ({ body: packageArchive(module) }) },
  ...online(module),
];

/** The one module of a school without wishes. */
const practice = modulePackage('velk-practice', {
  'index.html':
    '<!doctype html><meta charset="utf-8"><title>练习</title><link rel="stylesheet" href="css/main.css"><script src="js/main.js"></script>',
  'css/main.css': 'body { background: #f4f7f6; font: 16px/1.6 sans-serif; }',
  'js/main.js': "addEventListener('load', () => document.body.append('今天的练习'));",
});

export const modulePackages: readonly Route[] = [
  { host: hosts.api, method: 'GET', path: '/talvik/modules', answer: () => announcement([practice]) },
  ...packageRoutes(practice),
];
