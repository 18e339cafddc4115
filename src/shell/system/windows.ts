// What the client can learn from Windows only through the programs that come with it.
import { isAscii } from 'node:buffer';
import { execFileSync } from 'node:child_process';
import { win32 } from 'node:path';

/**
 * The whole path of such a program. By its name alone, one that lies in the working folder would run in its place, and
 * none at all on machines whose search path has lost the system's folders.
 */
export const systemProgram = (name: string): string =>
  win32.join(process.env.SystemRoot ?? 'C:\\Windows', 'System32', name);

/** It answers in UTF-8, its errors too. */
const PREPARE = "$ErrorActionPreference = 'Stop'; [Console]::OutputEncoding = [Text.Encoding]::UTF8";

/**
 * The command that runs a script to its end, or to its first error, which is its exit code then. What comes from outside
 * travels in the environment ("$env:NAME"), never in the script.
 */
export const powerShell = (script: string): [program: string, args: string[]] => [
  systemProgram('WindowsPowerShell\\v1.0\\powershell.exe'),
  ['-NoProfile', '-NonInteractive', '-Command', `${PREPARE}; ${script}`],
];

/** Code pages of consoles beside the Chinese one: people can have chosen UTF-8, and Taiwan has its own. */
const encodings: Record<string, string> = { 65001: 'utf-8', 950: 'big5' };

let encoding: string | undefined;

/** Programs print in the code page of their console, and this one tells which that is. */
function consoleEncoding(): string {
  if (process.platform !== 'win32') return 'gbk';
  try {
    const answer = execFileSync(systemProgram('chcp.com'), { encoding: 'latin1', windowsHide: true, timeout: 5000 });
    return encodings[/\d+/.exec(answer)?.[0] ?? ''] ?? 'gbk';
  } catch {
    return 'gbk';
  }
}

/** Reads what console programs print, in as many pieces as it comes. */
export const consoleDecoder = (): TextDecoder => new TextDecoder((encoding ??= consoleEncoding()));

interface RegistryValue {
  name: string;
  /** "REG_SZ", "REG_QWORD" */
  type: string;
  data: string;
}

/** The values in an answer of "reg query". */
export function registryValues(output: Uint8Array): RegistryValue[] {
  // Most answers need no code page.
  const text = isAscii(output) ? Buffer.from(output).toString() : consoleDecoder().decode(output);
  const lines = text.matchAll(/^ {4}(.+?) {4}(REG_\w+)(?: {4}(.*?))?\r?$/gm);
  return Array.from(lines, ([, name, type, data = '']) => ({ name, type, data }));
}

const withVariables = (text: string): string =>
  text.replace(/%([^%]+)%/g, (whole, name: string) => process.env[name] ?? whole);

/** The texts below a key by their names, or the one without a name alone; none for a key that is missing. */
export function registryTexts(key: string, which: 'all' | 'unnamed' = 'all'): Map<string, string> {
  const args = ['query', key, ...(which === 'unnamed' ? ['/ve'] : [])];
  try {
    const output = execFileSync(systemProgram('reg.exe'), args, {
      stdio: ['ignore', 'pipe', 'ignore'],
      windowsHide: true,
      timeout: 5000,
    });
    return new Map(registryValues(output).map(({ name, data }) => [name, withVariables(data)]));
  } catch {
    return new Map();
  }
}
