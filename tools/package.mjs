// `npm run package -- --runtime FILE` makes the client as pupils get it: a folder, and an archive of that folder.
import { createWriteStream } from 'node:fs';
import { chmod, copyFile, cp, mkdir, readdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { ownBrowser } from './ownBrowser.mjs';
import { readRuntime } from './runtimeFile.mjs';
import { SetupError, clientNode, command, root, setUpBuild, windowsNode } from './setup.mjs';

const built = join(root, 'dist/client');
const ENTRY = 'core/client/src/index/main.js';
const STARTER = 'core\\client\\src\\index\\starter.js';

/** Writes the runtime file, and beside it the certificates that it names. */
async function putRuntimeFile(file, record, folder) {
  await mkdir(folder, { recursive: true });
  const certificates = (record.trust ?? []).map((path) => resolve(dirname(file), path));
  const names = certificates.map((path, index) => `${index + 1}-${basename(path)}`);
  await Promise.all(certificates.map((path, index) => copyFile(path, join(folder, names[index]))));
  const own = certificates.length > 0 ? { ...record, trust: names } : record;
  await writeFile(join(folder, 'runtime.json'), `${JSON.stringify(own, null, 2)}\n`);
}

function linuxNode() {
  if (process.platform === 'linux' && ['x64', 'arm64'].includes(process.arch)) return clientNode();
  throw new SetupError('A package for Linux can be made on Linux only, with an x64 or arm64 processor.');
}

/**
 * Passes no arguments on, since Windows could read parts of them as commands. Addresses that open the client take another
 * way. `%~n0` is the script's own name: written out, it could be misread, because Windows reads scripts in the code page
 * of its language. Hence also `chcp`, before the message. Pupils who open the script inside the archive see it, because
 * Windows then unpacks nothing but the script.
 */
const windowsStarter = [
  `@if exist "%~dp0bin\\%~n0.exe" "%~dp0bin\\%~n0.exe" "%~dp0resources\\app\\${STARTER}" main.js & exit /b`,
  '@chcp 65001 >nul',
  '@echo 请先把压缩包里的所有文件解压到一个文件夹，再打开那个文件夹里的 %~n0。',
  '@echo Please unpack the whole archive first. Then open %~n0 in the new folder.',
  '@pause',
  '',
].join('\r\n');

/** How the systems differ: the client's program, and what a pupil opens to start it. */
const systems = {
  linux: {
    arch: process.arch,
    program: (name) => name,
    putProgram: async (path) => copyFile(linuxNode(), path),
    starter: (name) => name,
    script: (name) => `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
exec "$folder/bin/${name}" --report-exclude-env "$folder/resources/app/${ENTRY}" "$@"
`,
    archive: async (folder, name) => {
      const { create } = await import('tar');
      const file = `${folder}.tar.gz`;
      await create({ file, gzip: true, portable: true, cwd: dirname(folder) }, [name]);
      return file;
    },
  },
  win32: {
    arch: 'x64',
    program: (name) => `${name}.exe`,
    // Windows blocks many unsigned programs. This one keeps its publisher's signature, which does not cover its name.
    putProgram: async (path) => copyFile(await windowsNode(), path),
    starter: (name) => `${name}.cmd`,
    script: () => windowsStarter,
    archive: async (folder) => {
      const { ZipFile } = await import('yazl');
      const file = `${folder}.zip`;
      const zip = new ZipFile();
      const entries = await readdir(folder, { recursive: true, withFileTypes: true });
      for (const entry of entries.filter((one) => one.isFile())) {
        const path = join(entry.parentPath, entry.name);
        zip.addFile(path, relative(dirname(folder), path).split(sep).join('/'));
      }
      zip.end();
      await pipeline(zip.outputStream, createWriteStream(file));
      return file;
    },
  },
};

function systemOf(platform) {
  if (Object.hasOwn(systems, platform)) return systems[platform];
  throw new SetupError(`No package for "${platform}": there are ${Object.keys(systems).join(' and ')}.`);
}

/**
 * Puts the built client below `folder`, laid out as it is installed. Returns the client's own folder there, the program
 * that runs the client, and the code that the program runs.
 */
export async function layOutClient({ runtime, platform = process.platform, folder, browser }) {
  const system = systemOf(platform);
  const { record, name } = await readRuntime(resolve(runtime));
  const own = join(resolve(folder), `${name}-${platform}-${system.arch}`);
  const app = join(own, 'resources/app');
  const [exe, starter] = [join(own, 'bin', system.program(name)), join(own, system.starter(name))];
  const extra = browser ? await ownBrowser(resolve(browser), platform) : undefined;
  await rm(own, { recursive: true, force: true });
  await Promise.all([dirname(exe), join(own, 'licences'), app].map((path) => mkdir(path, { recursive: true })));
  const runs = (file) => !file.endsWith('.map');
  await Promise.all([
    system.putProgram(exe),
    // This is the text of the very version that package.json names. The package for Windows lacks it.
    copyFile(join(root, 'tools/licenceOfNode.txt'), join(own, 'licences/Node.js.txt')),
    copyFile(join(built, 'licences.txt'), join(own, 'licences/packages.txt')),
    cp(join(built, 'src'), join(app, 'core/client/src'), { recursive: true, filter: runs }),
    cp(join(built, 'preload'), join(app, 'preload'), { recursive: true }),
    cp(join(built, 'static'), join(app, 'static'), { recursive: true }),
    // Without this file, a package.json in some folder above would tell Node.js what kind of code this is.
    writeFile(join(app, 'package.json'), '{ "type": "module" }\n'),
    putRuntimeFile(resolve(runtime), { ...record, ...extra?.setting }, join(app, 'config/appConfig')),
    extra?.copyTo(own),
    writeFile(starter, system.script(name)),
  ]);
  await Promise.all([exe, starter].map((file) => chmod(file, 0o755)));
  return { folder: own, exe, main: join(app, ENTRY) };
}

/** Does the same, and makes an archive of the folder beside it. */
export async function packageClient(options) {
  const client = await layOutClient(options);
  const archive = await systemOf(options.platform ?? process.platform).archive(client.folder, basename(client.folder));
  return { ...client, archive };
}

const options = {
  runtime: { type: 'string' },
  platform: { type: 'string', default: process.platform },
  browser: { type: 'string' },
};

function readOptions() {
  const usage = 'npm run package -- --runtime FILE [--platform linux|win32] [--browser FOLDER]';
  try {
    const { values } = parseArgs({ options });
    if (values.runtime) return values;
  } catch ({ message }) {
    throw new SetupError(`${message.split(/[.\n]/, 1)[0]}. There are:\n${usage}`);
  }
  throw new SetupError(`Please name the runtime file of the school:\n${usage}`);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await command(async () => {
    const values = readOptions();
    await setUpBuild();
    const { folder, archive } = await packageClient({ ...values, folder: join(root, 'dist/packages') });
    console.log(`${relative(root, folder)}\n${relative(root, archive)}`);
    const { record } = await readRuntime(values.runtime);
    const bound = ['trust', 'resolve'].filter((key) => record[key]).map((key) => `"${key}"`);
    if (bound.length > 0)
      console.error(`The runtime file has ${bound.join(' and ')}: the package only works where this holds.`);
    return 0;
  });
}
