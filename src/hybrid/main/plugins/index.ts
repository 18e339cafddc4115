import { createTempM3U8File } from '@/business/download/offline-courseware';
import { host, type Sender } from '@/shell';
import { PluginChannel } from '../../sharedIPC/plugins';
import { kindOf } from '../callers';
import { savePicture } from './pictures';

/** Course-ware has no business with the pupil's lessons and files. */
function mayEmbed(sender: Sender): boolean {
  const kind = kindOf(sender);
  return kind === 'builtin' || kind === 'school';
}

const forPages =
  (work: (...args: unknown[]) => unknown) =>
  (sender: Sender, ...args: unknown[]): unknown => {
    if (!mayEmbed(sender)) throw new Error('not for this page');
    return work(...args);
  };

/** Once for each process: what the plug-ins of pages need. */
export function servePlugins(): void {
  host.messages.handle(
    PluginChannel.LESSON,
    forPages((path) => createTempM3U8File(String(path))),
  );
  host.messages.handle(PluginChannel.PICTURE, forPages(savePicture));
}
