// What two kinds of packages need before they can be used.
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

/** Piece by piece: a large file would hold up everything else. */
async function plainTextOf(file: string): Promise<string> {
  const bytes = await pipeline(createReadStream(file), desDecipher(AI_DECRYPTO_KEY), buffer);
  // The padding of a file that is deciphered already fits now and then.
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

/** Deciphers the texts at the top of an AI package in place. The first entry alone decides the answer. */
export async function decryptoAISource(folder: string): Promise<'success' | 'failed'> {
  const outcomes: boolean[] = [];
  for (const name of await readdir(folder)) {
    outcomes.push(!/\.(?:txt|json)/.test(name) || (await decipher(join(folder, name))));
  }
  return outcomes[0] === false ? 'failed' : 'success';
}

/** Copies the first entry of each HD package among the assets of the Cocos package. */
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
