export type RoomId = string | number;

/** One package as the school lists it. It has come through a page: nothing of it is checked yet. */
export interface ResourceItem {
  sourceType?: number | string;
  /** MD5 of the zip; older lists call it `md5`. */
  digest?: string;
  md5?: string;
  url?: string;
  /** Mirrors, which take the place of `url`. */
  cdnUrlList?: (string | { url?: string })[];
  /** The interaction to which a resource package belongs. */
  tid?: string | number;
  /** Kilobytes. */
  resourceSize?: number;
}

export interface LayoutOptions {
  /** HD packages are copied into the Cocos package; otherwise they share one folder. */
  hdSourceCopy?: boolean;
  /** Each interaction's resources get a folder of their own. */
  reSourceSplit?: boolean | number;
}

/** A package with its places on the disk. */
export interface ZipItem {
  /** Tried in this order. */
  url: unknown[];
  targetPath: string;
  fileName: string;
  fullPath: string;
  targetUnzipPath: string;
  sourceRootPath: string;
  /** Where the folder is not named after the digest: the file that tells which zip it was filled from. */
  receiptPath?: string;
  /** Its digest, its tid or the room's id cannot be part of a path. It has no places and is never fetched. */
  isRefused?: true;
  tid?: string | number;
  resourceSplitConfig?: LayoutOptions['reSourceSplit'];
  resourceSize?: number;
  extData: ResourceItem & {
    sourceType: number;
    sourceTypeName: string;
    /** The folder holds this package alone. */
    unzipRemovePath: boolean;
    tag_id: RoomId;
  };
}

/** A package that is on the disk. */
export interface ZipDoneRecord {
  fileName: string;
  zipPath: string;
  unzipPath: string;
  sourceRootPath: string;
  sourceType: number;
  sourceTypeName: string;
  tag_id: RoomId;
  tid?: string | number;
  resourceSplitConfig?: LayoutOptions['reSourceSplit'];
  /** Bytes; 0 for a zip from the cache. */
  totalSize: number;
  downloadedSize: number;
  useCache: boolean;
}

export interface SourcePathEntry {
  path: string;
  sourceTypeName: string;
  sourceType: number;
  resourceSplitConfig?: LayoutOptions['reSourceSplit'];
}

/** The folders of a room by source type. */
export type RoomPaths = Partial<Record<number | 'HD', SourcePathEntry>>;

/** A container of a room: `path` is its code. */
export interface RuntimeContainerConf extends SourcePathEntry {
  resourcePath: string;
  containerName: string;
  /** These two only for the Cocos containers. */
  HDSourcePath?: string;
  hdSourceCopy?: boolean;
}
