/** Where a front-end module lies on the net. */
export interface ModuleAddress {
  host: string;
  prefix_path: string;
}

export interface ModuleRoutes extends ModuleAddress {
  /** Its pages, as paths below the prefix. */
  routes: string[];
}

/** Where all modules lie, and each by its name. */
export type PrefixRecord = ModuleAddress & Record<string, ModuleRoutes | string>;

/** What the download process is asked to do. */
export interface DownloadMessage {
  type: 'all';
  params: {
    /** Address of the package. */
    tarURL: string;
    /** The folder of all module packages. */
    dest: string;
    /** Name of the module. */
    filename: string;
    hash: string;
  };
}
