import { existsSync } from 'node:fs';
import { join, parse } from 'node:path';
import { unescape } from 'node:querystring';
import { diskName } from '@/shell/system/disk';
import { isPlainName } from '@/utils/preload';

/** "name (1).ext" and so on, when a file stands at the path. */
export function freePath(path: string): string {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let number = 1; existsSync(free); number++) free = join(dir, `${name} (${number})${ext}`);
  return free;
}

function nameInHeader(disposition: string): string {
  const encoded = /filename\*\s*=\s*utf-8'[^']*'([^;]+)/i.exec(disposition);
  if (encoded) return unescape(encoded[1].trim());
  const [, quoted, bare = ''] = /filename\s*=\s*(?:"([^"]*)"|([^;]+))/i.exec(disposition) ?? [];
  // Node reads the bytes of a header as Latin-1.
  return Buffer.from(quoted ?? bare.trim(), 'latin1').toString();
}

/** The server's name for the file, else the address's. Whatever they say of folders is left out. */
export function nameFromAnswer(url: URL, disposition = ''): string {
  const names = [nameInHeader(disposition), unescape(url.pathname)].map((name) => name.split(/[/\\]/).at(-1)!);
  const given = names.filter((name) => !/^[. ]*$/.test(name));
  return given.map(diskName).find(isPlainName) ?? 'download';
}
