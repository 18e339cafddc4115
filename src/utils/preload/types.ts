/** Where a front-end module lies on the net. */
export interface ModuleAddress {
  host: string;
  prefix_path: string;
}

export interface ModuleRoutes extends ModuleAddress {
  /** Its pages, as paths below the prefix. */
  routes: string[];
}

/** The address of all modules together, and that of each module by its name. */
export type PrefixRecord = ModuleAddress & Record<string, ModuleRoutes | string>;

/** A request to the download process. */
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
