export type RoomId = string | number;

/** One package in a list of the school. It comes from a page, so its fields have not been checked yet. */
export interface ResourceItem {
  sourceType?: number | string;
  /** The MD5 digest of the zip. Older lists call it `md5`. */
  digest?: string;
  md5?: string;
  url?: string;
  /** Mirrors that are used instead of `url`. */
  cdnUrlList?: (string | { url?: string })[];
  /** The interaction to which a resource package belongs. */
  tid?: string | number;
  /** In kilobytes. */
  resourceSize?: number;
}

export interface LayoutOptions {
  /** If set, HD packages are copied into the Cocos package. Otherwise they share one folder. */
  hdSourceCopy?: boolean;
  /** If set, the resources of each interaction get a folder of their own. */
  reSourceSplit?: boolean | number;
}

/** A package with its paths on the disk. */
export interface ZipItem {
  /** The addresses of the zip. They are tried in this order. */
  url: unknown[];
  targetPath: string;
  fileName: string;
  fullPath: string;
  targetUnzipPath: string;
  sourceRootPath: string;
  /** The file that names the zip in the folder. Only set if the folder's own name does not contain the digest. */
  receiptPath?: string;
  /**
   * Set if the digest, the tid or the room's id cannot be part of a path. The package has no paths and is not fetched.
   */
  isRefused?: true;
  tid?: string | number;
  resourceSplitConfig?: LayoutOptions['reSourceSplit'];
  resourceSize?: number;
  extData: ResourceItem & {
    sourceType: number;
    sourceTypeName: string;
    /** True if the folder holds only this package. */
    unzipRemovePath: boolean;
    tag_id: RoomId;
  };
}

/** A package that has arrived on the disk. */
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
  /** In bytes; 0 for a zip from the cache. */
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

/** The folders of a room, by source type. */
export type RoomPaths = Partial<Record<number | 'HD', SourcePathEntry>>;

/** A container of a room. `path` is the folder of its code. */
export interface RuntimeContainerConf extends SourcePathEntry {
  resourcePath: string;
  containerName: string;
  /** Only Cocos containers have this field and the next one. */
  HDSourcePath?: string;
  hdSourceCopy?: boolean;
}
