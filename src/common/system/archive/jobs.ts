import type { KeptFolders } from '../file/guard';

/** Kinds of archives by their file extensions. "sb3" files are zip archives, and a gzip archive contains one file. */
export const archiveKinds = { tar: 'tar', gzip: 'gzip', tgz: 'tgz', zip: 'zip', sb3: 'zip' } as const;
export type ArchiveExtension = keyof typeof archiveKinds;
export type ArchiveKind = (typeof archiveKinds)[ArchiveExtension];

/** How much an archive may unpack to. Archives that go beyond this were made to fill the disk. */
export interface Limits {
  /** How many files and folders. */
  entries: number;
  /** The size of everything that is unpacked. */
  bytes: number;
  /** The unpacked size divided by the size of the archive. Small results may exceed this. */
  ratio: number;
}

const GB = 1024 ** 3;
export const archiveLimits: Readonly<Limits> = { entries: 100_000, bytes: 16 * GB, ratio: 200 };

/** What a worker is asked to do. */
export type Job =
  | {
      do: 'unpack';
      archive: string;
      kind: ArchiveKind;
      /** An empty folder for the content of the archive. */
      folder: string;
      /** Waits until everything is on the disk. */
      isFlushed: boolean;
      limits: Limits;
      /** Several workers may share a zip archive: this one unpacks part `index` of `of`. */
      part: { index: number; of: number };
    }
  /** Moves what was unpacked to its place. `lift` leaves out the one folder that contains everything. */
  | { do: 'place'; folder: string; target: string; lift: boolean; replace: boolean; kept: KeptFolders }
  | { do: 'md5'; path: string }
  | { do: 'remove'; path: string }
  | {
      do: 'pack';
      source: string;
      archive: string;
      kind: ArchiveKind;
      /** The names of the entries do not begin with the source folder's own name. */
      contentOnly: boolean;
    };

/** Errors lose their fields on the way between threads, so these are sent separately. */
export type Outcome = { value?: string; error?: Pick<NodeJS.ErrnoException, 'message' | 'code' | 'errno'> };
