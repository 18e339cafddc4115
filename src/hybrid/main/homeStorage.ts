import { getMainWindow, homeStorage } from '@/business/BaseLaunchService';
import { host, type Sender } from '@/shell';
import { HomeStorageChannel } from '../sharedIPC/homeStorage';

const isHomePage = ({ page, frame }: Sender): boolean => frame.isTop && page === getMainWindow()?.page;

/** Gives each page of the home window the storage that the one before has left. */
export function serveHomeStorage(): void {
  host.messages.handleSync(HomeStorageChannel.TAKE, (sender) =>
    isHomePage(sender) ? homeStorage.take(sender.frame.url) : null,
  );
  host.messages.handleSync(HomeStorageChannel.KEPT, (sender) => (isHomePage(sender) ? homeStorage.kept() : null));
  host.messages.on(HomeStorageChannel.BEGUN, (sender, entries) => {
    if (isHomePage(sender)) homeStorage.begun(sender.frame.url, entries as never);
  });
}
