// Builds the client to dist/client and the demo school to dist/school. What does not exist yet is passed over.
import { createHash } from 'node:crypto';
import { copyFile, mkdir, readFile, readdir, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const client = join(root, 'dist/client');
const listFile = join(root, 'dist/files.json');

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

const isSource = (file) => file.endsWith('.ts') && !/\.(test|d)\.ts$/.test(file);

const shared = { bundle: true, write: false, absWorkingDir: root, logLevel: 'warning', charset: 'utf8' };

/** How code for Node.js is bundled. */
export const node = {
  ...shared,
  platform: 'node',
  format: 'esm',
  target: 'node20',
  sourcemap: 'linked',
  // Bundled CommonJS packages ask for what ES modules lack.
  banner: {
    js: `import { createRequire as __createRequire } from 'node:module';
const require = __createRequire(import.meta.url), __bundleFile = import.meta.filename, __bundleFolder = import.meta.dirname;`,
  },
  define: { __filename: '__bundleFile', __dirname: '__bundleFolder' },
};

const page = { ...shared, platform: 'browser', format: 'iife', target: 'chrome120' };

/** The kinds of bundles; each is one run of the bundler. */
function kinds(src, app, school) {
  const scripts = /^src\/hybrid\/preloadEntry\/v[12]\/[^/]+$/;
  const hostPages = /^src\/shell\/inBrowser\/(messenger|shell)\.ts$/;
  return [
    {
      entryPoints: src.filter((file) => file === 'src/index/main.ts'),
      outbase: 'src',
      outdir: 'dist/client/src',
      splitting: true,
      // Beside the entry: so `import.meta.url` of every module lies in dist/client/src/index, whatever chunk it is in.
      chunkNames: 'index/chunk-[hash]',
      ...node,
    },
    {
      // Worker threads and child processes: each a bundle of its own, at its source's place below dist/client/src.
      entryPoints: src.filter((file) => /\.(worker|child)\.ts$/.test(file)),
      outbase: 'src',
      outdir: 'dist/client/src',
      ...node,
    },
    { entryPoints: src.filter((file) => scripts.test(file)), outbase: 'src', outdir: 'dist/client/src', ...page },
    {
      // The host pastes the messenger into a function, where its exports are found under this name.
      entryPoints: src.filter((file) => hostPages.test(file)),
      outbase: 'src',
      outdir: 'dist/client/src',
      ...page,
      globalName: 'hostPage',
    },
    { entryPoints: app.filter(isSource), outbase: 'app/static', outdir: 'dist/client/static', ...page },
    {
      entryPoints: school.filter((file) => file === 'school/main.ts'),
      outbase: 'school',
      outdir: 'dist/school',
      ...node,
    },
  ].filter((kind) => kind.entryPoints.length > 0);
}

/** Other starts may read the file at this moment: it is replaced as a whole, and only when it differs. */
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

async function bundles(src, app, school) {
  const { build: bundle } = await import('esbuild');
  const results = await Promise.all(kinds(src, app, school).map((kind) => bundle(kind)));
  const files = results.flatMap((result) => result.outputFiles);
  // Entries last: by then the chunks that they name are there.
  const isChunk = (file) => file.path.includes('chunk-');
  await Promise.all(files.filter(isChunk).map((file) => put(file.path, Buffer.from(file.contents))));
  await Promise.all(files.filter((file) => !isChunk(file)).map((file) => put(file.path, Buffer.from(file.contents))));
  return files.map((file) => file.path);
}

async function pages(app) {
  const plain = app.filter((file) => !file.endsWith('.ts'));
  const targets = plain.map((file) => join(client, relative('app', file)));
  await Promise.all(plain.map((file, index) => copy(join(root, file), targets[index])));
  return targets;
}

/** What the last build made, and from which sources. */
const lastBuild = async () => JSON.parse(await readFile(listFile, 'utf8').catch(() => '{"made":[],"old":[]}'));

/** Removes what earlier builds left; chunks stay for one build more, since a running client may still load them. */
async function sweep(made, sources) {
  const before = await lastBuild();
  const names = made.map((path) => relative(root, path));
  const present = new Set(names);
  const left = before.made.filter((name) => !present.has(name));
  const old = left.filter((name) => name.includes('chunk-'));
  const gone = [...left.filter((name) => !old.includes(name)), ...before.old.filter((name) => !present.has(name))];
  await Promise.all(gone.map((name) => rm(join(root, name), { force: true })));
  await put(listFile, Buffer.from(JSON.stringify({ sources, made: names, old })));
}

/** Tells one state of the sources from another, by names, sizes and times. */
async function stateOf(files) {
  const notes = await Promise.all(
    [...files, 'package-lock.json', 'tsconfig.json', 'tools/build.mjs'].map(async (file) => {
      const { size, mtimeMs } = await stat(join(root, file));
      return `${file} ${size} ${mtimeMs}`;
    }),
  );
  return createHash('sha256').update(notes.join('\n')).digest('hex');
}

/** Builds everything, or nothing when `onlyIfNeeded` and no source has changed. Answers whether it built. */
export async function build({ onlyIfNeeded = false } = {}) {
  const [src, app, school] = await Promise.all(['src', 'app/static', 'school'].map(filesBelow));
  const sources = await stateOf([...src, ...app, ...school]);
  if (onlyIfNeeded && (await lastBuild()).sources === sources) return false;
  const made = await Promise.all([bundles(src, app, school), pages(app)]);
  await sweep(made.flat(), sources);
  return true;
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const started = performance.now();
  await build().catch((error) => {
    // The bundler has printed its own errors.
    if (!error.errors) console.error(error);
    process.exit(1);
  });
  console.log(`built in ${Math.round(performance.now() - started)} ms`);
}
