// The licences of the packages that are built into the client.
import { readFile, readdir } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

const LICENCE = /^(licen[cs]e|copying|notice)/i;

/** Returns the packages to which the files belong, as paths that begin with "node_modules". */
export function packagesOf(files) {
  const packages = files.map((file) => /node_modules\/(.+\/node_modules\/)?(@[^/]+\/)?[^/]+(?=\/)/.exec(file)?.[0]);
  return [...new Set(packages.filter(Boolean))];
}

async function licencesOf(path) {
  const folder = join(root, path);
  const { name, version, license } = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8'));
  // Fonts and decoders in a package can have licences of their own, which lie beside them.
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  const files = entries
    .filter((entry) => entry.isFile() && LICENCE.test(entry.name) && !/\.[cm]?[jt]s$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .filter((file) => !relative(folder, file).includes('node_modules'))
    .sort();
  const texts = await Promise.all(files.map(async (file) => (await readFile(file, 'utf8')).trim()));
  return [`==== ${name} ${version} (${license}) ====`, ...new Set(texts)].join('\n\n');
}

export async function licenceTexts(packages) {
  const texts = await Promise.all(packages.map(licencesOf));
  return `${[...new Set(texts)].sort().join('\n\n\n')}\n`;
}
