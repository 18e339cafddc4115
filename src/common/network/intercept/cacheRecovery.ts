import { remove } from '@/common/system/file/entries';
import { APP_USER_CODECACHE_PATH } from '@/config/paths';
import { host, type ResourceType, type SessionEvents } from '@/shell';

type Failure = SessionEvents['failed'][0];

/** Without these a page does not work. */
const needed: readonly ResourceType[] = ['stylesheet', 'script', 'subFrame', 'mainFrame'];

/** A page that misses its cache only asks the network; one whose cache cannot be read or written stays broken. */
const isBroken = ({ error, type }: Failure): boolean => /CACHE.*(READ|WRITE)/.test(error) && needed.includes(type);

/** Clears a broken browser cache and asks the pupil to start again. Once, however many requests fail meanwhile. */
export class CacheRecovery {
  isError = false;

  async handle(failure: Failure): Promise<void> {
    if (this.isError || !isBroken(failure)) return;
    this.isError = true;
    // The browser's memory of host names goes with the browser. One failed clearing must not keep the others.
    await Promise.allSettled([host.session.clearCache(), remove(APP_USER_CODECACHE_PATH)]);
    await host.dialogs.error('提示', '数据异常，请重新启动软件哦');
    this.isError = false;
    host.app.quit();
  }
}
