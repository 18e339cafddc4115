import { getMainWindow, homeStorage } from '@/business/BaseLaunchService';
import type { Sender } from '@/shell';
import { homeStorageChannels } from '../sharedIPC/privateChannels';
import { servePrivate } from './mayCall';

const isHomePage = ({ page, frame }: Sender): boolean => frame.isTop && page === getMainWindow()?.page;

/** Gives each page of the home window the storage that the one before has left. */
export const serveHomeStorage = (): void =>
  servePrivate(homeStorageChannels, {
    'homeStorage/take': (sender) => (isHomePage(sender) ? homeStorage.take(sender.frame.url) : null),
    'homeStorage/kept': (sender) => (isHomePage(sender) ? homeStorage.kept() : null),
    'homeStorage/begun': (sender, entries) => {
      if (isHomePage(sender)) homeStorage.begun(sender.frame.url, entries);
    },
  });
