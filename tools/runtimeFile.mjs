// Checks a school's runtime file before a client is started or packaged with it.
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { SetupError, root } from './setup.mjs';

const pages = join(root, 'dist/client/static');

/** Names that are safe for folders and programs, and inside a shell script. Windows drops dots and spaces at the end. */
const PLAIN_NAME = /^[\p{L}\p{N}_][\p{L}\p{N}_. -]*(?<![. ])$/u;

/** The built-in pages that the runtime file names. The player is a folder. */
const PAGES = [
  'appLaunchUrl',
  'winError',
  'appOfflineMainHome',
  'offlineSanliveRoom',
  'goClassroomloading',
  'goClassroomloadingVelk',
  'crashData',
  'update',
];

const REQUIRED = ['appName', 'appId', 'appVersionCode', 'appHost', 'appMainHome', ...PAGES];

const isAddress = (value) => /^https?:\/\/[^/]/.test(value);
const isList = (value) => value === undefined || Array.isArray(value);

/**
 * Returns what is wrong with the keys by which the client finds its school, and links find the client. With such a
 * mistake the client would start, but show an empty window, report that there is no network, or never open from a link.
 */
function faultOf(record) {
  const missing = REQUIRED.find((key) => !record?.[key]);
  if (missing) return `needs "${missing}".`;
  if (!isAddress(record.appHost)) return 'needs an "appHost" that begins with "https://".';
  if (record.appUrlScheme && !/^[a-z][a-z\d+.-]*$/.test(record.appUrlScheme)) {
    return 'needs an "appUrlScheme" of small letters and digits, such as "myschool".';
  }
  const notList = ['coreDomain', 'schoolHosts', 'trust'].find((key) => !isList(record[key]));
  if (notList) return `needs a list as "${notList}": ["..."].`;
  if (record.coreDomain?.some((origin) => !isAddress(origin))) {
    return 'needs a "coreDomain" whose entries begin with "https://".';
  }
  const service = Object.entries(record.serviceHosts ?? {}).find(([, host]) => String(host).includes('/'));
  if (service) return `needs a host without "https://" and path as "${service[0]}" in "serviceHosts".`;
  const lost = ['icon', ...PAGES].find((key) => record[key] && !existsSync(join(pages, record[key])));
  return lost && `names "${record[lost]}" (${lost}), which is not in app/static.`;
}

/** Reads and checks the runtime file. `name` is what the client's folder and program are called. */
export async function readRuntime(file) {
  const text = await readFile(file, 'utf8').catch(({ message }) => {
    throw new SetupError(`The runtime file cannot be read: ${message}`);
  });
  let record;
  try {
    // Some editors for Windows put a byte order mark in front of the text.
    record = JSON.parse(text.replace(/^\uFEFF/, ''));
  } catch ({ message }) {
    throw new SetupError(`${file} is not valid JSON: ${message}`);
  }
  const fault = faultOf(record);
  if (fault) throw new SetupError(`${file} ${fault}`);
  const name = record.appExeName ?? record.appName;
  const names = Object.entries({ appName: record.appName, appExeName: name });
  const [key, bad] = names.find(([, value]) => !PLAIN_NAME.test(value)) ?? [];
  if (key) throw new SetupError(`${file} names files of the client "${bad}" (${key}), which not every system allows.`);
  const missing = (record.trust ?? []).find((path) => !existsSync(resolve(dirname(file), path)));
  if (missing) throw new SetupError(`${file} names the certificate "${missing}", which is not there.`);
  return { record, name };
}
