import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parse, stringify } from 'yaml';
import { APP_EXE_ROOT_PATH } from '@/config/paths';
import { isObject } from '@/utils/kinds';
import { writeWhole } from '@/utils/writeWhole';

const UPDATE_CONFIG = join(APP_EXE_ROOT_PATH, 'resources', 'app-update.yml');

/** Sets another feed for the self-update of macOS. If this fails, the error is printed and the file stays as it was. */
export async function modifyUpdateConfig(url: string, file = UPDATE_CONFIG): Promise<void> {
  try {
    const config: unknown = parse(await readFile(file, 'utf8'));
    if (!isObject(config)) throw new Error(`no settings in ${file}`);
    await writeWhole(file, stringify({ ...config, url }));
  } catch (error) {
    console.error(error);
  }
}
