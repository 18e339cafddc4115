import { StoreFile } from '@/data/storeFile';

export interface RegistryValue {
  value: string | number;
  /** "REG_SZ", "REG_QWORD" */
  type: string;
}

export interface Registry {
  /** The data of a value; nothing when the key or the value is missing. */
  read(path: string, name: string): Promise<string | number | undefined>;
  write(path: string, values: Record<string, RegistryValue>): Promise<void>;
}

/** Stands for the registry where the system has none. Names are the same in upper and lower case there. */
export class FileRegistry implements Registry {
  private readonly file: StoreFile;

  constructor(path: string) {
    this.file = new StoreFile(path);
  }

  async read(path: string, name: string): Promise<string | number | undefined> {
    const text = this.file.get(keyOf(path, name));
    return text === undefined ? undefined : (JSON.parse(text) as RegistryValue).value;
  }

  async write(path: string, values: Record<string, RegistryValue>): Promise<void> {
    for (const [name, value] of Object.entries(values)) this.file.put(keyOf(path, name), JSON.stringify(value));
    if (!this.file.save()) throw new Error('the registry file cannot be written');
  }
}

const keyOf = (path: string, name: string): string => `${path}\\${name}`.toLowerCase();
