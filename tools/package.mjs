// `npm run package -- --runtime FILE` makes the client as pupils get it: a folder, and an archive of that folder.
import { createWriteStream } from 'node:fs';
import { chmod, copyFile, cp, mkdir, readFile, readdir, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join, relative, resolve, sep } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { ownBrowser } from './ownBrowser.mjs';
import { readRuntime } from './runtimeFile.mjs';
import { SetupError, clientNode, command, root, setUpBuild, windowsNode } from './setup.mjs';

const built = join(root, 'dist/client');
const ENTRY = 'core/client/src/index/main.js';

/** Writes the runtime file, and beside it the certificates that it names. */
async function putRuntimeFile(file, record, folder) {
  await mkdir(folder, { recursive: true });
  const certificates = (record.trust ?? []).map((path) => resolve(dirname(file), path));
  const names = certificates.map((path, index) => `${index + 1}-${basename(path)}`);
  await Promise.all(certificates.map((path, index) => copyFile(path, join(folder, names[index]))));
  const own = certificates.length > 0 ? { ...record, trust: names } : record;
  await writeFile(join(folder, 'runtime.json'), `${JSON.stringify(own, null, 2)}\n`);
}

/**
 * Changes the header of Node.js, which asks Windows for a console window: that would stay open as long as the client.
 * The change breaks the publisher's signature, so this removes it. Otherwise the file would look damaged.
 */
function withoutConsole(program) {
  const [WITH_WINDOWS, header] = [2, program.readUInt32LE(60) + 24];
  const signature = header + 144;
  const end = program.readUInt32LE(signature) || program.length;
  program.writeUInt16LE(WITH_WINDOWS, header + 68);
  program.fill(0, signature, signature + 8);
  return program.subarray(0, end);
}

function linuxNode() {
  if (process.platform === 'linux' && ['x64', 'arm64'].includes(process.arch)) return clientNode();
  throw new SetupError('A package for Linux can be made on Linux only, with an x64 or arm64 processor.');
}

/** How the systems differ: the client's program, and what a pupil opens to start it. */
const systems = {
  linux: {
    arch: process.arch,
    program: (name) => name,
    putProgram: async (path) => copyFile(linuxNode(), path),
    starter: (name) => name,
    script: (name) => `#!/bin/sh
folder=$(dirname "$(readlink -f "$0")")
exec "$folder/bin/${name}" "$folder/resources/app/${ENTRY}" "$@"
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
    putProgram: async (path) => writeFile(path, withoutConsole(await readFile(await windowsNode()))),
    starter: (name) => `${name}.cmd`,
    // The script passes no arguments on, since Windows could read parts of them as commands. Addresses that open the
    // client go to the program directly. `%~n0` is the script's own name: written out, it could be misread, because
    // Windows reads scripts in the code page of its language.
    script: () => `@start "" "%~dp0bin\\%~n0.exe" "%~dp0resources\\app\\${ENTRY.replaceAll('/', '\\')}"\r\n`,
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
    return 0;
  });
}
