// The folder of an interaction, and the one that HD packages share, keep their names when the school changes a package.
// That such a folder is there says nothing, so a small file tells which zip has been unpacked into it, to the end.
import { existsSync, readFileSync } from 'node:fs';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { discard, unpack } from '@/common/system/archive';
import { removal } from '@/shell/system/disk';
import { inTurn } from '@/utils/inTurn';
import type { ZipItem } from './source-manager';
import { FILE_SIZE_CHECKER, ICheckerStatus } from './sourceChecker';

export const isCached = ({ fullPath }: ZipItem): boolean =>
  FILE_SIZE_CHECKER(fullPath).status === ICheckerStatus.SUCCESS;

/** Whether its folder holds this very package, and all of it. */
export function isUnpacked({ targetUnzipPath, receiptPath, fileName }: ZipItem): boolean {
  if (!existsSync(targetUnzipPath)) return false;
  return !receiptPath || (existsSync(receiptPath) && readFileSync(receiptPath, 'utf8') === fileName);
}

/** A folder of its own is replaced in one step: a container may be showing it. */
export function unpackPackage(item: ZipItem): Promise<void> {
  const { fullPath, targetUnzipPath, receiptPath, fileName, extData } = item;
  const fill = () => unpack(fullPath, targetUnzipPath, { kind: 'zip', replace: extData.unzipRemovePath });
  if (!receiptPath) return fill();
  return inTurn(receiptPath, async () => {
    // The same files once more: signals need not wait for that.
    if (isUnpacked(item)) return fill();
    await rm(receiptPath, removal);
    await fill();
    await mkdir(dirname(receiptPath), { recursive: true });
    await writeFile(receiptPath, fileName);
  });
}

/** Removes an interaction's folder that another package has filled: better nothing than last week's slides. */
export async function dropOutdated(item: ZipItem): Promise<void> {
  const { targetUnzipPath, receiptPath, extData } = item;
  if (!receiptPath || !extData.unzipRemovePath) return;
  await inTurn(receiptPath, async () => {
    if (existsSync(targetUnzipPath) && !isUnpacked(item)) await discard(targetUnzipPath);
  });
}
