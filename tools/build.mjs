// Builds the client to dist/client and the demo school to dist/school, each with its page applications.
import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readFile, readdir, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { isBuiltin } from 'node:module';
import { basename, dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';
import {
  BUILT,
  applicationsAmong,
  buildApplication,
  constants,
  home,
  isBelow,
  offlinePage,
  pageMode,
  player,
  sharedFolders,
} from './applications.mjs';
import { licenceTexts, packagesOf } from './licences.mjs';
import { platformFiles } from './platformFiles.mjs';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const dist = join(root, 'dist');
const client = join(dist, 'client');
const listFile = join(dist, 'files.json');

/** Files below a folder, relative to the project, with "/" on every system. */
async function filesBelow(folder) {
  const entries = await readdir(join(root, folder), { recursive: true, withFileTypes: true }).catch((error) => {
    if (error.code === 'ENOENT') return [];
    throw error;
  });
  return entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(root, join(entry.parentPath, entry.name)).split(sep).join('/'))
    .sort();
}

const isSource = (file) => file.endsWith('.ts') && !file.endsWith('.d.ts');

const shared = {
  bundle: true,
  write: false,
  absWorkingDir: root,
  logLevel: 'warning',
  charset: 'utf8',
  metafile: true,
};

/** Optional packages that packages of the client would load if they found them. The client does without. */
const absent = ['bufferutil', 'utf-8-validate', 'macos-smc', 'osx-temperature-sensor'];

/** How code for Node.js is bundled. */
export const node = {
  ...shared,
  alias: {
    'node:http': join(root, 'tools/http.cjs'),
    ...Object.fromEntries(absent.map((name) => [name, join(root, 'tools/absent.cjs')])),
  },
  platform: 'node',
  format: 'esm',
  target: 'node22',
  sourcemap: 'linked',
  // Bundled CommonJS packages use `require` and the like, which ES modules do not have.
  banner: {
    js: `import { createRequire as __createRequire } from 'node:module';
const require = __createRequire(import.meta.url), __bundleFile = import.meta.filename, __bundleFolder = import.meta.dirname;`,
  },
  define: { __filename: '__bundleFile', __dirname: '__bundleFolder', ...constants },
};

/**
 * How scripts for pages are bundled. The client hands most of them to the browser anew for every page, and small ones in
 * plain ASCII arrive and start sooner.
 */
const page = {
  ...shared,
  platform: 'browser',
  format: 'iife',
  target: 'chrome120',
  minify: pageMode() === 'production',
  charset: 'ascii',
};

/** The kinds of bundles. The bundler runs once for each. */
function kinds(src, app, school) {
  const scripts = /^src\/hybrid\/preloadEntry\/v[12]\/[^/]+$/;
  const hostPages = /^src\/shell\/inBrowser\/(messenger|noBrowser|shell)\.ts$/;
  return [
    {
      entryPoints: src.filter((file) => file === 'src/index/main.ts'),
      outbase: 'src',
      outdir: 'dist/client/src',
      splitting: true,
      // Chunks lie beside the entry, so that `import.meta.url` is in dist/client/src/index for every module.
      chunkNames: 'index/chunk-[hash]',
      ...node,
    },
    {
      // Worker threads, child processes, the entry with hooks, what opens the client on Windows, and the search for a
      // browser, which the set-up uses too. Each is a bundle of its own, at the same path below dist/client/src as its
      // source below src.
      entryPoints: src.filter(
        (file) =>
          /\.(worker|child)\.ts$/.test(file) ||
          /^src\/(app\/index|index\/starter|shell\/browser\/find)\.ts$/.test(file),
      ),
      outbase: 'src',
      outdir: 'dist/client/src',
      ...node,
    },
    { entryPoints: src.filter((file) => scripts.test(file)), outbase: 'src', outdir: 'dist/client/src', ...page },
    {
      // The host pastes such a script into a longer one, and finds its exports there under this name.
      entryPoints: src.filter((file) => hostPages.test(file)),
      outbase: 'src',
      outdir: 'dist/client/src',
      ...page,
      globalName: 'hostPage',
    },
    { entryPoints: app.filter(isSource), outbase: 'app/static', outdir: 'dist/client/static', ...page },
    {
      // The older page bridge, which the offline page loads as a plain script.
      entryPoints: [`${sharedFolders.sdks}/bridge/standalone.ts`],
      outfile: join(builtPlace(offlinePage), 'js/hybridSdkCommon.js'),
      ...page,
    },
    {
      // jQuery for pages that load the player's widgets. The player itself does not need it.
      entryPoints: [`${sharedFolders.kit}/widgets/forPages/common.ts`],
      outfile: join(builtPlace(player), 'common.js'),
      ...page,
    },
    {
      entryPoints: school.filter((file) => file === 'school/main.ts'),
      outbase: 'school',
      outdir: 'dist/school',
      ...node,
    },
    {
      // Pages of any kind load the school's captcha as a plain script.
      entryPoints: school.filter((file) => file === 'school/pages/captcha/script.ts'),
      outbase: 'school',
      outdir: 'dist/school',
      ...page,
    },
  ].filter((kind) => kind.entryPoints.length > 0);
}

/** Replaces a file as a whole, and only if it differs, since another start may be reading it at this moment. */
async function put(path, contents) {
  const present = await readFile(path).catch(() => null);
  if (present?.equals(contents)) return;
  await mkdir(dirname(path), { recursive: true });
  const fresh = `${path}.${process.pid}`;
  await writeFile(fresh, contents);
  await rename(fresh, path);
}

async function copy(from, to) {
  const [source, present] = await Promise.all([stat(from), stat(to).catch(() => null)]);
  if (present?.size === source.size && Math.abs(present.mtimeMs - source.mtimeMs) < 1) return;
  await mkdir(dirname(to), { recursive: true });
  await copyFile(from, to);
  await utimes(to, source.atime, source.mtime);
}

/** Whether a file is named after its content. A running client may still load such a file after the next build. */
const isChunk = (path) => basename(path).startsWith('chunk-') || basename(dirname(path)) === BUILT;

async function putAll(files) {
  // Chunks come first, so that they exist when a file that loads them appears.
  for (const some of [files.filter(({ path }) => isChunk(path)), files.filter(({ path }) => !isChunk(path))]) {
    await Promise.all(some.map(({ path, contents }) => put(path, Buffer.from(contents))));
  }
  return files.map(({ path }) => path);
}

/** Where a page's source file or folder lies in the build. */
const builtPlace = (source) => (isBelow(source, 'app') ? join(client, relative('app', source)) : join(dist, source));

/**
 * Fails if a bundle would load a package when it runs. Node.js would look for it in every folder above the client's, and
 * other accounts of a pupil's computer may write to some of these.
 */
function checkWhole(outputs) {
  const isPackage = ({ path, external }) => external && !path.startsWith('node:') && !isBuiltin(path);
  for (const [name, { imports }] of outputs) {
    const { path } = imports.find(isPackage) ?? {};
    if (path)
      throw new Error(`${name} lacks the package "${path}": install it, or name it in "absent" (tools/build.mjs).`);
  }
}

/** The main processes of client and school, bootstrap scripts, and the small pages that need no framework. */
function programs(files) {
  const [src, app, school] = ['src', 'app/static', 'school'].map((top) => files.filter((file) => isBelow(file, top)));
  const imported = files.filter((file) => isBelow(file, sharedFolders.kit) || isBelow(file, sharedFolders.sdks));
  const plain = app.filter((file) => !file.endsWith('.ts'));
  return {
    name: 'programs',
    sources: [...src, ...app, ...school, ...imported],
    async make() {
      const { build: bundle } = await import('esbuild');
      const results = await Promise.all(kinds(src, app, school).map((kind) => bundle(kind)));
      await Promise.all(plain.map((file) => copy(join(root, file), builtPlace(file))));
      const outputs = results.flatMap(({ metafile }) => Object.entries(metafile.outputs));
      checkWhole(outputs);
      const ofClient = outputs.filter(([name]) => isBelow(name, 'dist/client'));
      return {
        made: [...(await putAll(results.flatMap((result) => result.outputFiles))), ...plain.map(builtPlace)],
        packages: packagesOf(ofClient.flatMap(([, { inputs }]) => Object.keys(inputs))),
      };
    },
  };
}

/** Writes one version into a folder named after its content. The list beside the module tells the demo school of it. */
async function putPackage(place, built) {
  const digest = built.reduce((all, { name, contents }) => all.update(name).update(contents), createHash('md5'));
  const hash = digest.digest('hex').slice(0, 12);
  // The client checks its copy against this list before the first use.
  const sizes = JSON.stringify(Object.fromEntries(built.map(({ name, contents }) => [name, contents.length])));
  const files = [...built, { name: '.files.json', contents: Buffer.from(sizes) }];
  const made = await putAll(files.map(({ name, contents }) => ({ path: join(place, hash, name), contents })));
  await put(`${place}.json`, Buffer.from(JSON.stringify({ hash, files: built.map(({ name }) => name) })));
  const older = (await readdir(place)).filter((name) => name !== hash);
  await Promise.all(older.map((name) => rm(join(place, name), { recursive: true, force: true })));
  return [...made, `${place}.json`];
}

function application(folder, files) {
  const seen = [folder, ...Object.values(sharedFolders)];
  return {
    name: folder,
    mode: pageMode(),
    sources: files.filter((file) => seen.some((one) => isBelow(file, one))),
    async make() {
      const { built, packages } = await buildApplication(folder, files);
      const place = builtPlace(folder);
      if (folder === offlinePage) built.push(...platformFiles(basename(folder), built));
      const made =
        folder === home.folder
          ? await putPackage(place, built)
          : await putAll(built.map(({ name, contents }) => ({ path: join(place, name), contents })));
      return { made, packages: isBelow(folder, 'app') ? packages : [] };
    },
  };
}

/** Returns a hash that changes with the names, sizes and times of a piece's sources. */
async function stateOf({ sources, mode }) {
  const notes = await Promise.all(
    [...sources, 'package-lock.json', 'tsconfig.json', 'tools/build.mjs', 'tools/applications.mjs'].map(
      async (file) => {
        const { size, mtimeMs } = await stat(join(root, file));
        return `${file} ${size} ${mtimeMs}`;
      },
    ),
  );
  return createHash('sha256')
    .update(JSON.stringify([notes, mode]))
    .digest('hex');
}

const madeBy = (pieces) => Object.values(pieces).flatMap(({ made }) => made);

/** Removes files that earlier builds have made and this one has not. Chunks stay for one more build. */
async function sweep(before, pieces) {
  const present = new Set(madeBy(pieces));
  const left = madeBy(before.pieces).filter((name) => !present.has(name));
  const old = left.filter(isChunk);
  const gone = [...left.filter((name) => !isChunk(name)), ...before.old.filter((name) => !present.has(name))];
  await Promise.all(gone.map((name) => rm(join(root, name), { force: true })));
  await put(listFile, Buffer.from(JSON.stringify({ pieces, old })));
}

/** Builds the pieces whose sources have changed, and returns their names. `begins` gets each name beforehand. */
export async function build(begins = () => undefined) {
  const all = await Promise.all(['src', 'app', 'school'].map(filesBelow));
  const files = all.flat().filter((file) => !file.endsWith('.test.ts'));
  const folders = applicationsAmong(files);
  const others = files.filter((file) => !folders.some((folder) => isBelow(file, folder)));
  const before = { pieces: {}, old: [], ...JSON.parse(await readFile(listFile, 'utf8').catch(() => '{}')) };
  const pieces = {};
  const built = [];
  await Promise.all(
    [programs(others), ...folders.map((folder) => application(folder, files))].map(async (piece) => {
      const [state, last] = [await stateOf(piece), before.pieces[piece.name]];
      pieces[piece.name] = last;
      if (last?.state === state && last.made.every((name) => existsSync(join(root, name)))) return;
      begins(piece.name);
      const { made, packages } = await piece.make();
      pieces[piece.name] = { state, made: made.map((path) => relative(root, path)), packages };
      built.push(piece.name);
    }),
  );
  if (built.length > 0) {
    const packages = new Set(Object.values(pieces).flatMap((piece) => piece.packages));
    await put(join(client, 'licences.txt'), Buffer.from(await licenceTexts([...packages])));
    await sweep(before, pieces);
  }
  return built.sort();
}

/** Whether the bundler has already printed this error. */
const isTold = (error) => Array.isArray(error.warnings);

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const started = performance.now();
  let hasBegun = false;
  const begins = () => {
    if (!hasBegun) console.error('Building ...');
    hasBegun = true;
  };
  const built = await build(begins).catch((error) => {
    if (!isTold(error)) console.error(error.message);
    process.exit(1);
  });
  console.log(
    built.length > 0 ? `built in ${Math.round(performance.now() - started)} ms: ${built.join(', ')}` : 'up to date',
  );
}
