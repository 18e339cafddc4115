import queryString, { type ParsedQuery } from 'query-string';
import { IGNORE_CLOUD_MATCH, TIPS } from './constants';
import { print } from './print';

type Order = 'sorted' | 'kept';

/** Changes the query of an address, and nothing else of it. */
function rewriteQuery(url: string, order: Order, change: (query: ParsedQuery) => void): string {
  const [, address = '', text = '', fragment = ''] = /^([^?#]*)(?:\?([^#]*))?(.*)$/s.exec(url) ?? [];
  const query = queryString.parse(text, { sort: false });
  change(query);
  const written = queryString.stringify(query, order === 'kept' ? { sort: false } : {});
  return `${address}${written && `?${written}`}${fragment}`;
}

export function removeURLIgnoreArg(url: string): string {
  const mark = `${IGNORE_CLOUD_MATCH}=1`;
  if (!url.includes(mark)) return url;
  print('removeURLIgnoreArg origin:', url);
  const bare = url.replace(mark, '');
  try {
    const newUrl = rewriteQuery(bare, 'sorted', () => {});
    print('removeURLIgnoreArg newUrl: ', newUrl);
    return newUrl;
  } catch (error) {
    print('add url ignore arg error', (error as Error).message);
    return bare;
  }
}

/** Adds the marker of the test environment to an address, or removes it. */
export function markTestEnvironment(url: string, tips: unknown): string {
  print(`tips 环境处理， 当前 url: ${url}`);
  try {
    const newUrl = rewriteQuery(url, 'kept', (query) => {
      if (tips) query[TIPS] = '1';
      else delete query[TIPS];
    });
    print(`tips 环境处理，tips = ${String(tips)} ${tips ? '设置' : '移除'} tips 标识, newUrl: ${newUrl}`);
    return newUrl;
  } catch {
    return url;
  }
}

/** It marks an address so that the cloud rules leave it alone. @offered */
export function addURLIgnoreArg(url: string): string {
  try {
    return rewriteQuery(url, 'sorted', (query) => {
      query[IGNORE_CLOUD_MATCH] = '1';
    });
  } catch (error) {
    print('add url ignore arg error', url, (error as Error).message);
    return url;
  }
}
