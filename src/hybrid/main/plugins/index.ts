import { createTempM3U8File } from '@/business/download/offline-courseware';
import { PPAPILog } from '@/logger';
import { host, type PluginStart, type Sender } from '@/shell';
import { errorJson } from '@/utils/errors';
import { PluginChannel } from '../../sharedIPC/plugins';
import { kindOf } from '../callers';
import { fileManager } from './fileManager';
import { log } from './logger';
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

const plugins: Record<string, PluginStart> = { kppfilemanager: fileManager, kpplogger: () => log };

/** A plug-in for the pages that may embed it. What it cannot read is left out, and said in the log. */
const plugin =
  (name: string, start: PluginStart): PluginStart =>
  (post, sender) => {
    if (!mayEmbed(sender)) {
      PPAPILog.warn(`${name}: refused`, sender.frame.origin);
      return () => undefined;
    }
    const hear = start(post, sender);
    return (data) => {
      try {
        hear(data);
      } catch (error) {
        PPAPILog.error(name, errorJson(error));
      }
    };
  };

/** Once for each process: the plug-ins of pages, and what those in the page need. */
export function servePlugins(): void {
  host.messages.handle(
    PluginChannel.LESSON,
    forPages((path) => createTempM3U8File(String(path))),
  );
  host.messages.handle(PluginChannel.PICTURE, forPages(savePicture));
  for (const [name, start] of Object.entries(plugins)) host.plugins.register(name, plugin(name, start));
}
