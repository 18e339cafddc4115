import { createTempM3U8File } from '@/business/download/offline-courseware';
import { kindOf, logRefusal } from '@/common/application/mayCall';
import { PPAPILog, redact } from '@/logger';
import { LogFile } from '@/logger/logFile';
import { logBasePath } from '@/logger/paths';
import { host, type PluginStart, type Sender } from '@/shell';
import { logDateFormat } from '@/utils/date';
import { errorJson } from '@/utils/errors';
import type { Refusal } from '../../sharedIPC/contract';
import { pluginChannels } from '../../sharedIPC/privateChannels';
import { servePrivate } from '../serve';
import { fileManager } from './fileManager';
import { savePicture } from './pictures';
import { readRequest } from './requests';

/** Course-ware has no business with the pupil's lessons and files. */
function mayEmbed(sender: Sender): boolean {
  const kind = kindOf(sender);
  return kind === 'builtin' || kind === 'school';
}

/** Records of what pupils do in lessons, one line of JSON each. */
const learningLog = new LogFile(`${logBasePath}${logDateFormat()}learning.log`);

/** Writes a page's record. Pages expect no answer. */
function log(data: unknown): void {
  const { method, parameters } = readRequest(data);
  if (method === 'setUid' || method === 'log')
    learningLog.append(`${JSON.stringify(redact({ method, parameters }))}\n`);
}

const plugins: Record<string, PluginStart> = { kppfilemanager: fileManager, kpplogger: () => log };

/** Takes the place of a plug-in in a page that may not embed it. */
const refusing: PluginStart = (post) => (data) => {
  const { callback } = readRequest(data);
  const parameters: Refusal = { errNo: 1, errMsg: 'refused' };
  if (callback) post(JSON.stringify({ callback, parameters }));
};

/**
 * Lets only the pages use a plug-in that may embed it. Messages that the plug-in cannot read are logged and ignored.
 */
const plugin =
  (name: string, start: PluginStart): PluginStart =>
  (post, sender) => {
    const isRefused = !mayEmbed(sender);
    if (isRefused) logRefusal(`${name}: refused`, sender.frame.origin);
    const hear = (isRefused ? refusing : start)(post, sender);
    return (data) => {
      try {
        hear(data);
      } catch (error) {
        PPAPILog.error(name, errorJson(error));
      }
    };
  };

/** Registers the plug-ins, and serves what those that live in a page need. Call it once for each process. */
export function servePlugins(): void {
  servePrivate(pluginChannels, {
    'plugins/lesson': (_sender, path) => createTempM3U8File(path),
    'plugins/picture': (_sender, bytes, path) => savePicture(bytes, path),
  });
  for (const [name, start] of Object.entries(plugins)) host.plugins.register(name, plugin(name, start));
}
