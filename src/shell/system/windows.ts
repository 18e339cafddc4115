// What the client can learn or do only through the programs that come with Windows.
import { isAscii } from 'node:buffer';
import { execFileSync } from 'node:child_process';
import { win32 } from 'node:path';

/**
 * Returns the full path of such a program. If only the name were given, a program of that name in the working folder
 * would run instead. On machines whose search path has lost the system's folders, none would run at all.
 */
export const systemProgram = (name: string): string =>
  win32.join(process.env.SystemRoot || 'C:\\Windows', 'System32', name);

/**
 * Makes PowerShell stop at the first error and print in UTF-8. On computers that only run known programs, scripts cannot
 * choose how to print, but start programs all the same.
 */
const PREPARE = "$ErrorActionPreference = 'Stop'; try { [Console]::OutputEncoding = [Text.Encoding]::UTF8 } catch {}";

/**
 * Returns the command that runs a script until its end or its first error; an error gives an exit code other than 0.
 * Values from outside must be passed in the environment ("$env:NAME"), never in the script.
 */
export const powerShell = (script: string): [program: string, args: string[]] => [
  systemProgram('WindowsPowerShell\\v1.0\\powershell.exe'),
  ['-NoProfile', '-NonInteractive', '-Command', `${PREPARE}; ${script}`],
];

/** Code pages of consoles besides the usual Chinese one: people may have chosen UTF-8, and Taiwan has its own. */
const encodings: Record<string, string> = { 65001: 'utf-8', 950: 'big5' };

let encoding: string | undefined;

/** Console programs print in the code page of their console. "chcp" tells which one that is. */
function consoleEncoding(): string {
  if (process.platform !== 'win32') return 'gbk';
  try {
    const answer = execFileSync(systemProgram('chcp.com'), { encoding: 'latin1', windowsHide: true, timeout: 5000 });
    return encodings[/\d+/.exec(answer)?.[0] ?? ''] ?? 'gbk';
  } catch {
    return 'gbk';
  }
}

/** Returns a decoder for what console programs print, also in pieces. */
export const consoleDecoder = (): TextDecoder => new TextDecoder((encoding ??= consoleEncoding()));

interface RegistryValue {
  name: string;
  /** For example "REG_SZ" or "REG_QWORD". */
  type: string;
  data: string;
}

const printed = (output: Uint8Array): string =>
  // Most answers are plain ASCII and need no code page.
  isAscii(output) ? Buffer.from(output).toString() : consoleDecoder().decode(output);

function valuesIn(text: string): RegistryValue[] {
  const lines = text.matchAll(/^ {4}(.+?) {4}(REG_\w+)(?: {4}(.*?))?\r?$/gm);
  return Array.from(lines, ([, name, type, data = '']) => ({ name, type, data }));
}

/** Reads the values that "reg query" prints. */
export const registryValues = (output: Uint8Array): RegistryValue[] => valuesIn(printed(output));

const withVariables = (text: string): string =>
  text.replace(/%([^%]+)%/g, (whole, name: string) => process.env[name] ?? whole);

const textsIn = (text: string): Map<string, string> =>
  new Map(valuesIn(text).map(({ name, data }) => [name, withVariables(data)]));

/** Returns "" if there is no such key. */
function query(...args: string[]): string {
  try {
    const output = execFileSync(systemProgram('reg.exe'), ['query', ...args], {
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
      timeout: 5000,
      maxBuffer: 2 ** 24,
    });
    return printed(output);
  } catch {
    return '';
  }
}

/** Returns a key's texts by their names, or only the one without a name; nothing if there is no such key. */
export const registryTexts = (key: string, which: 'all' | 'unnamed' = 'all'): Map<string, string> =>
  textsIn(query(key, ...(which === 'unnamed' ? ['/ve'] : [])));

/** Returns the texts of a key and of all keys below it, by the path from this key. Its own path is "". */
export function registryTree(key: string, output = query(key, '/s')): Map<string, Map<string, string>> {
  const depth = key.split('\\').length;
  const [, ...keys] = output.split(/^HKEY_/m);
  return new Map(keys.map((text) => [text.split(/\r?\n/, 1)[0].split('\\').slice(depth).join('\\'), textsIn(text)]));
}
