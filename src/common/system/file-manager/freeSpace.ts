import { fileUtils, freeMegabytes } from '@/addons';

/** Free megabytes for pages. On Windows they name drives the Windows way, and others have no room. */
export function freeSpaceAt(path: string, system = process.platform, disks = fileUtils.GetDiskList): number {
  if (system === 'darwin') return disks().mac?.available ?? 0;
  if (system !== 'win32') return freeMegabytes(path);
  const drive = `${path.split(':\\', 1)[0].toUpperCase()}:\\`;
  return disks([drive])[drive]?.available ?? 0;
}
