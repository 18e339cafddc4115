import { host } from '@/shell';
import { notThereYet } from '@/logger/notThereYet';
import { LATER } from '../../sharedIPC/v2/later';
import { InjectToV2Main } from '../preDownload';

/** What pages of the second generation find besides requests and messages: members that are still to come. */
export function servePagesV2(): void {
  host.messages.handle(LATER, (_sender, what) => {
    throw new Error(notThereYet(String(what)));
  });
  InjectToV2Main();
}
