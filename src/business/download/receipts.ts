// The folder of an interaction keeps its name when the school changes the package, and so does the folder that HD
// packages share. Such a folder may therefore hold an old package. A small file, the receipt, is written after the
// unpacking and names the zip.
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

/** Returns whether the folder holds exactly this package, and all of it. */
export function isUnpacked({ targetUnzipPath, receiptPath, fileName }: ZipItem): boolean {
  if (!existsSync(targetUnzipPath)) return false;
  return !receiptPath || (existsSync(receiptPath) && readFileSync(receiptPath, 'utf8') === fileName);
}

const placeOf = ({ receiptPath, targetUnzipPath }: ZipItem): string => receiptPath ?? targetUnzipPath;

/** The places of the packages that this run of the client has unpacked. */
const fresh = new Set<string>();

/**
 * Returns whether pages can use the package's folder as it is. After a power cut, what an earlier run has unpacked may be
 * full of empty files. Such a package is unpacked anew from its zip, which was flushed and has a digest.
 */
export const isReady = (item: ZipItem): boolean => fresh.has(placeOf(item)) && isUnpacked(item);

/** Unpacks a package. If it has a folder of its own, that is replaced in one step, as a container may be showing it. */
export function unpackPackage(item: ZipItem): Promise<void> {
  const { fullPath, targetUnzipPath, receiptPath, fileName, extData } = item;
  const fill = async (): Promise<void> => {
    // The next run unpacks the package anew, so a class need not wait until thousands of files are on the disk.
    await unpack(fullPath, targetUnzipPath, { kind: 'zip', replace: extData.unzipRemovePath, isFlushed: false });
    fresh.add(placeOf(item));
  };
  if (!receiptPath) return fill();
  return inTurn(receiptPath, async () => {
    // The same files are written again, so the receipt stays valid and signals need not wait.
    if (isUnpacked(item)) return fill();
    await rm(receiptPath, removal);
    await fill();
    await mkdir(dirname(receiptPath), { recursive: true });
    await writeFile(receiptPath, fileName);
  });
}

/** Returns whether an interaction's folder holds another package, because the school has changed it. */
export const isOutdated = (item: ZipItem): boolean =>
  Boolean(item.receiptPath && item.extData.unzipRemovePath) && existsSync(item.targetUnzipPath) && !isUnpacked(item);

export const dropOutdated = (item: ZipItem): Promise<void> =>
  inTurn(placeOf(item), async () => {
    if (isOutdated(item)) await discard(item.targetUnzipPath);
  });
