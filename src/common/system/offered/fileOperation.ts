import { appendFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { EOL } from 'node:os';
import { dirname } from 'node:path';
import { print } from '@/utils/print';
import { compress } from '../file/fileBase';
import { removeSync } from '../file/remove';
import { renameInFolder } from '../file/renameInFolder';

/** A file that grows by texts and lines. */
export class FileOperation {
  constructor(
    readonly filePath: string,
    clear = false,
  ) {
    if (clear) this.remove();
    this.create(filePath);
  }

  /** False when something has the path already. */
  create(path: string): boolean {
    if (existsSync(path)) return false;
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, '');
    return true;
  }

  write(data: string, line = false): void {
    // The log housekeeping may have removed it, with its folder.
    this.create(this.filePath);
    appendFileSync(this.filePath, line ? data + EOL : data);
  }

  async zip(zipName: string): Promise<void> {
    if (!existsSync(this.filePath)) return;
    await compress(this.filePath, zipName, 'zip');
    print('打包成功');
  }

  remove(filePath = this.filePath): void {
    removeSync(filePath);
  }

  removeZip(zipFilePath: string): void {
    this.remove(zipFilePath);
  }

  rename(filePath: string, name: string): void {
    renameInFolder(filePath, name);
  }
}
