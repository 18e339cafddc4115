import { remove } from '../remove';
import { pagePath } from '../pagePath';

export interface DeleteFailure {
  result: false;
  path: string;
  err?: unknown;
}

/** Removes a file, or a folder with its content. Fails with a record that can be handed to the page. */
export async function fileDelete(filePath: string, _opt?: unknown): Promise<{ result: true; path: string }> {
  const failure = (more: { err?: unknown } = {}): DeleteFailure => ({ result: false, path: filePath, ...more });
  // eslint-disable-next-line @typescript-eslint/only-throw-error -- pages get the record as it is
  if (!filePath) throw failure();
  try {
    await remove(pagePath(filePath));
  } catch (err) {
    // eslint-disable-next-line @typescript-eslint/only-throw-error
    throw failure({ err });
  }
  return { result: true, path: filePath };
}
