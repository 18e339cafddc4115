// The older folder operations. Their failures are printed and reach no caller.
import { access, copyFile, mkdir, readdir, unlink } from 'node:fs/promises';
import { join, normalize } from 'node:path';
import { print } from '@/utils/print';
import { givenPath } from '../file/guard';
import { emptyFolder, remove } from '../file/remove';

export const doesFileExit = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

/** The path in its normal form, once it exists; the empty text when it cannot be made. */
export async function JudgeAndReturnAnExitPath(dirpath: string): Promise<string> {
  try {
    const path = normalize(givenPath(dirpath));
    if (!(await doesFileExit(path))) await mkdir(path, { recursive: true });
    return path;
  } catch (error) {
    print(error);
    return '';
  }
}

export async function emptyDir(filePath: string, droppath = true): Promise<void> {
  try {
    emptyFolder(filePath);
    if (droppath) await remove(filePath);
  } catch (error) {
    print(error);
  }
}

/** Copies into a target that is named in its normal form. An entry that fails does not stop the others. */
export async function copyDirToAnotherDir(dirname: string, targetpath: string, classexit = false): Promise<void> {
  if (!targetpath || (await JudgeAndReturnAnExitPath(targetpath)) !== targetpath) return;
  const entries = await readdir(dirname, { withFileTypes: true }).catch((error: unknown) => print(error));
  for (const entry of entries?.reverse() ?? []) {
    const [from, to] = [join(dirname, entry.name), join(targetpath, entry.name)];
    try {
      await (entry.isDirectory() ? copyDirToAnotherDir(from, to, classexit) : copyFile(from, to));
    } catch {
      console.error(`${classexit ? '下课' : '初始化'}状态拷贝${entry.name}出问题`);
    }
  }
}

export async function dropFiles(filePath: string | readonly string[]): Promise<void> {
  const outcomes = await Promise.allSettled([filePath].flat().map((path) => unlink(path)));
  if (outcomes.some(({ status }) => status === 'rejected')) print('删除文件出错');
}
