import { willStartAgain } from '@/common/application/startsAgain';
import { remove } from '@/common/system/file/entries';
import { APP_USER_CODECACHE_PATH } from '@/config/paths';
import { host, type ResourceType, type SessionEvents } from '@/shell';

type Failure = SessionEvents['failed'][0];

/** A page does not work without these types of files. */
const needed: readonly ResourceType[] = ['stylesheet', 'script', 'subFrame', 'mainFrame'];

/**
 * Whether the cache cannot be read or written, which leaves a page broken. If a file is merely missing in the cache,
 * the page asks the network.
 */
const isBroken = ({ error, type }: Failure): boolean => /CACHE.*(READ|WRITE)/.test(error) && needed.includes(type);

/**
 * Clears a broken browser cache and asks the pupil to start the client again. This happens only once, however many
 * requests fail.
 */
export class CacheRecovery {
  isError = false;

  async handle(failure: Failure): Promise<void> {
    if (this.isError || !isBroken(failure)) return;
    this.isError = true;
    // The browser forgets host names when it ends. If one clearing fails, the others still have to happen.
    await Promise.allSettled([host.session.clearCache(), remove(APP_USER_CODECACHE_PATH)]);
    await host.dialogs.error('提示', '数据异常，请重新启动软件哦');
    this.isError = false;
    willStartAgain();
    host.app.quit();
  }
}
