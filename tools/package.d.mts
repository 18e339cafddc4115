export interface PackageOptions {
  /** The runtime file of the school whose client it is. */
  runtime: string;
  /** "linux" or "win32". By default, this system. */
  platform?: string;
  /** A folder with a browser for the package, which then uses no other. */
  browser?: string;
  /** Where the package is written to, under its own name. */
  folder: string;
}

export interface Installed {
  folder: string;
  /** The program that runs the client, and the code that it runs. */
  exe: string;
  main: string;
}

export function layOutClient(options: PackageOptions): Promise<Installed>;
export function packageClient(options: PackageOptions): Promise<Installed & { archive: string }>;
