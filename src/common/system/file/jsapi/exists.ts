import { type EntryKind, exists as kindAt } from '../fs2';
import { isBlank } from '../guard';
import { pagePath } from '../pagePath';

/** What stands at a path, or, with a `type`, whether it is of that kind. */
export async function exists(
  path: string,
  opt: { type?: string } = {},
): Promise<{ result: EntryKind | boolean } | { result: ''; path: string }> {
  if (!path || isBlank(path)) return { result: '', path };
  const kind = kindAt(pagePath(path));
  return { result: opt.type ? kind === opt.type : kind };
}
