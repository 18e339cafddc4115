// The page applications, built by Vite. A folder below app or school/pages is an application if it holds a `main.ts`.
import { basename, dirname, extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { packagesOf } from './licences.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** What every application may import besides its own folder. */
export const sharedFolders = {
  kit: 'app/kit',
  sdks: 'app/preload/velk-win-page/sdk',
  contract: 'src/hybrid/sharedIPC',
  enumerations: 'src/enum',
};

export const aliases = { '@kit': sharedFolders.kit, '@school': 'school', '@test': 'test', '@': 'src' };

/** Names in the sources that each build replaces by a value. A copied file has another time, so the date is in the code. */
export const constants = { BUILD_DATE: JSON.stringify(new Date().toISOString().slice(0, 10)) };

/** How Vite reads the sources, for builds and for tests. */
export async function viteSettings() {
  const { default: vue } = await import('@vitejs/plugin-vue');
  const alias = Object.fromEntries(Object.entries(aliases).map(([name, folder]) => [name, join(root, folder)]));
  // Applications are built at the same time, and the plug-in keeps one record per file for all of them. By default it
  // names a component's styles after the path from the application's folder, and that differs for the kit's components.
  const componentIdGenerator = (path, source, _isProduction, hash) => hash(basename(path) + source);
  return { plugins: [vue({ features: { componentIdGenerator } })], resolve: { alias }, define: constants };
}

export const isBelow = (file, folder) => file.startsWith(`${folder}/`);

/** The folders of the applications among these files. */
export function applicationsAmong(files) {
  const folders = files.filter((file) => /^(app|school\/pages)\/.*\/main\.ts$/.test(file)).map(dirname);
  return folders.filter((folder) => !folders.some((other) => isBelow(folder, other)));
}

/** The folder beside an application's pages for its scripts, styles and pictures, each named after its content. */
export const BUILT = 'built';

/**
 * The home application is a module package: the school serves it below `base`, and the client comes with a copy, in a
 * folder named after its content. Its scripts, styles and pictures have a folder each.
 */
export const home = { folder: 'app/preload/velk-win-page', base: '/static/hy/velk-win-page/' };

export const offlinePage = 'app/static/common_resource/new-front-win-client';

const assetFolders = { '.css': 'css', '.mjs': 'js', '.wasm': 'js', '.bcmap': 'js', '.pfb': 'js' };

const packageLayout = {
  hashCharacters: 'hex',
  entryFileNames: 'js/[name]-[hash].js',
  chunkFileNames: 'js/[name]-[hash].js',
  assetFileNames: ({ names }) => `${assetFolders[extname(names[0] ?? '')] ?? 'img'}/[name]-[hash][extname]`,
};

export const player = 'app/static/common_resource/win-client-player';

/** The player's widgets come with a sound that keeps its name, since pages of the school may play it too. */
const playerLayout = {
  assetFileNames: ({ names }) =>
    names[0] === 'coin.mp3'
      ? 'static/win-common/widget/components/credit-icon/resource/coin.mp3'
      : `${BUILT}/[name]-[hash][extname]`,
};

const layouts = { [home.folder]: packageLayout, [offlinePage]: packageLayout, [player]: playerLayout };

/** The length from which a script is not fetched ahead: it holds a player or the like, which few pupils need. */
const HEAVY = 200_000;

/** Code for camera and microphone is fetched only when a pupil tries them. */
const DEVICES = /getUserMedia/;

/** Adds hints with which the browser fetches the lazy pages when it has nothing else to do. */
const prefetchHints = {
  name: 'prefetch-hints',
  transformIndexHtml(html, { bundle, chunk: entry }) {
    const isLight = (file) =>
      html.includes(file) || (bundle[file].code.length < HEAVY && !DEVICES.test(bundle[file].code));
    const pages = entry.dynamicImports
      .map((name) => bundle[name])
      .filter((page) => page && [page.fileName, ...page.imports].every(isLight));
    const files = pages.flatMap((page) => [page.fileName, ...page.imports, ...page.viteMetadata.importedCss]);
    return [...new Set(files)]
      .filter((file) => !html.includes(file))
      .map((file) => ({ tag: 'link', attrs: { rel: 'prefetch', href: home.base + file }, injectTo: 'head' }));
  },
};

/** The mode in which Vite builds. In all but "production" Vue warns of mistakes, and pages are larger and slower. */
export const pageMode = () => process.env.NODE_ENV || 'production';

/**
 * Builds an application; each HTML file at its top is a page. Returns the files, named as in their output folder, and the
 * packages that they contain.
 */
export async function buildApplication(folder, files) {
  const { build } = await import('vite');
  const pages = files.filter((file) => dirname(file) === folder && file.endsWith('.html'));
  if (pages.length === 0) throw new Error(`${folder} has a main.ts, but no HTML file beside it.`);
  const { plugins, resolve } = await viteSettings();
  const { output } = await build({
    plugins: folder === home.folder ? [...plugins, prefetchHints] : plugins,
    resolve,
    configFile: false,
    root: join(root, folder),
    base: folder === home.folder ? home.base : './',
    publicDir: false,
    logLevel: 'warn',
    build: {
      write: false,
      target: 'chrome140',
      assetsDir: BUILT,
      minify: pageMode() === 'production',
      modulePreload: { polyfill: false },
      rolldownOptions: {
        input: Object.fromEntries(pages.map((page) => [basename(page, '.html'), join(root, page)])),
        output: layouts[folder],
        // Both warn of what is no fault: a busy machine is slow, and an SDK may load lazily what is already there.
        checks: { bundlerTimings: false, ineffectiveDynamicImport: false },
      },
    },
  });
  return {
    built: output.map((file) => ({ name: file.fileName, contents: Buffer.from(file.code ?? file.source) })),
    packages: packagesOf(output.flatMap(({ moduleIds = [] }) => moduleIds)),
  };
}
