import { host } from '@/shell';
import { notThereYet } from '@/logger/notThereYet';
import { preDownloadChannel, preDownloadMessages, VERSION_Enum } from '../../sharedIPC/preDownload';
import { LATER } from '../../sharedIPC/v2/later';
import { onMessage } from '../mayCall';

/** What pages of the second generation find besides requests and messages: members that are still to come. */
export function servePagesV2(): void {
  host.messages.handle(LATER, (_sender, what) => {
    throw new Error(notThereYet(String(what)));
  });
  for (const operation of ['startPreDownload', 'stopPreDownload'] as const) {
    const channel = preDownloadChannel(VERSION_Enum.V2, operation);
    onMessage(channel, preDownloadMessages[operation], () => void notThereYet(operation));
  }
}
