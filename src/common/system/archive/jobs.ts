import type { KeptFolders } from '../file/guard';

/** Kinds of archives by the extensions that name them; "sb3" is a zip. A gzip archive holds one file. */
export const archiveKinds = { tar: 'tar', gzip: 'gzip', tgz: 'tgz', zip: 'zip', sb3: 'zip' } as const;
export type ArchiveExtension = keyof typeof archiveKinds;
export type ArchiveKind = (typeof archiveKinds)[ArchiveExtension];

/** What an archive may become. One that goes beyond was made to fill the disk. */
export interface Limits {
  /** Files and folders. */
  entries: number;
  /** Size of everything unpacked. */
  bytes: number;
  /** Unpacked size by archive size; small results may go beyond it. */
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
      /** An empty folder for what the archive holds. */
      folder: string;
      limits: Limits;
      /** Several workers may share a zip archive: this one unpacks part `index` of `of`. */
      part: { index: number; of: number };
    }
  /** Gives what was unpacked its place; `lift` leaves out the one folder around everything. */
  | { do: 'place'; folder: string; target: string; lift: boolean; replace: boolean; kept: KeptFolders }
  | { do: 'md5'; path: string }
  | { do: 'remove'; path: string }
  | {
      do: 'pack';
      source: string;
      archive: string;
      kind: ArchiveKind;
      /** The entries' names begin inside the source folder, not with its own name. */
      contentOnly: boolean;
    };

/** Errors lose their code on the way between threads, so it travels beside them. */
export type Outcome = { value?: string; error?: { message: string; code?: string } };
