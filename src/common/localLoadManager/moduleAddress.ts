export interface ModuleAddressParts {
  /** What stands before the prefix. */
  host: string;
  module: string;
  page: string;
  fileName: string;
  /** Folders between the module and the file. */
  pathStr: string[];
  mimeType: string;
}

/** Splits an address below the prefix of all modules. Pages get no file name, because they always come from the net. */
export async function parseModuleAddress(url: string, prefix: string): Promise<ModuleAddressParts> {
  const [host = '', rest = ''] = url.split('?')[0].split(prefix);
  const [, module = '', ...pieces] = rest.split('/');
  const isPage = url.includes('.html');
  const fileName = isPage ? '' : (pieces.at(-1) ?? '');
  const { typeOf } = await import('./mediaType');
  const type = typeOf(fileName);
  return {
    host,
    module,
    page: '',
    fileName,
    pathStr: isPage ? [] : pieces.slice(0, -1),
    mimeType: type && `${type}; charset=utf-8`,
  };
}
