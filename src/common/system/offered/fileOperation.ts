// @offered: this file.
import { appendFileSync, existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { EOL } from 'node:os';
import { dirname } from 'node:path';
import { print } from '@/utils/print';
import { compress } from '../file/fileBase';
import { removeSync, renameInFolder } from '../file/entries';

/** A file that grows by texts and lines. */
export class FileOperation {
  constructor(
    readonly filePath: string,
    clear = false,
  ) {
    if (clear) this.remove();
    this.create(filePath);
  }

  /** Creates an empty file. Returns false when something exists at the path already. */
  create(path: string): boolean {
    if (existsSync(path)) return false;
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, '');
    return true;
  }

  write(data: string, line = false): void {
    // Somebody may have removed the file since, with its folder.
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
