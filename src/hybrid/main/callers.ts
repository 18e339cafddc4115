import { sep } from 'node:path';
import { STATIC_PATH } from '@/config/paths';
import { isSchool } from '@/config/schoolHosts';
import { host, type Sender } from '@/shell';
import type { PageKind } from '../sharedIPC/contract';

/** What kind of page asks, as the browser knows it; null for one that has no business here. */
export function kindOf({ frame }: Sender): PageKind | null {
  if (host.session.isLocal(`${frame.origin}/`)) {
    const file = host.session.filePath(frame.url);
    return file?.startsWith(STATIC_PATH + sep) ? 'builtin' : 'courseware';
  }
  return isSchool(frame.origin) ? 'school' : null;
}
