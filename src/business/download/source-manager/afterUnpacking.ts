// Two kinds of packages need another step after they have been unpacked: AI packages and HD packages.
import { isUtf8 } from 'node:buffer';
import { createReadStream } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { pipeline } from 'node:stream/promises';
import { copyEntry } from '@/common/system/file/entries';
import { writeWhole } from '@/utils/writeWhole';
import { AI_DECRYPTO_KEY } from '@/config/coreConfig';
import { CoursewareLog as log } from '@/logger';
import { desDecipher } from '@/utils/des';
import type { ZipDoneRecord } from './types';

/** Deciphers a file piece by piece, because a large file would otherwise block the whole client for a while. */
async function plainTextOf(file: string): Promise<string> {
  const bytes = await pipeline(createReadStream(file), desDecipher(AI_DECRYPTO_KEY), buffer);
  // A file that has already been deciphered can by chance have a valid padding, so the text is checked as well.
  if (!isUtf8(bytes)) throw new Error('The content is no text');
  return bytes.toString();
}

async function decipher(file: string): Promise<boolean> {
  let text: string;
  try {
    text = await plainTextOf(file);
  } catch (error) {
    log.error(' AI解密失败 ', (error as Error).message);
    return false;
  }
  try {
    await writeWhole(file, text);
    log.info('AI资源解密写入成功', file, Date.now());
    return true;
  } catch (error) {
    log.error('AI资源解密写入失败', file, (error as Error).message);
    return false;
  }
}

/** Deciphers the text files at the top of an AI package in place. Only the first entry decides about the result. */
export async function decryptoAISource(folder: string): Promise<'success' | 'failed'> {
  const outcomes: boolean[] = [];
  for (const name of await readdir(folder)) {
    outcomes.push(!/\.(?:txt|json)/.test(name) || (await decipher(join(folder, name))));
  }
  return outcomes[0] === false ? 'failed' : 'success';
}

/** Copies the first entry of each HD package into the assets of the Cocos package. */
export async function handleHDSource(packages: readonly ZipDoneRecord[], cocos: ZipDoneRecord): Promise<void> {
  for (const { unzipPath } of packages) {
    const [name] = await readdir(unzipPath).catch(() => []);
    if (!name) {
      log.warn('coco移包 发现包内无文件或者文件夹', unzipPath);
      continue;
    }
    const [from, to] = [join(unzipPath, name), join(cocos.unzipPath, 'assets', name)];
    await copyEntry(from, to, { overwrite: true }).catch((error: Error) =>
      log.error('移动cocos 包失败', from, to, error.message),
    );
  }
}
