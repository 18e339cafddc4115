import type { PageMessenger } from '../../sharedIPC/messenger';
import { LATER } from '../../sharedIPC/v2/later';

export type Members = Record<string, (...args: unknown[]) => unknown>;

/**
 * Members that pages can see already, though what they do is still to come. The client says so, in its log and as the
 * failure of the call.
 */
export const later = (client: PageMessenger, owner: string, names: readonly string[]): Members =>
  Object.fromEntries(
    names.map((name) => [
      name,
      // Pages make objects of some of them.
      function () {
        return client.invoke(LATER, `${owner}.${name}`);
      },
    ]),
  );
