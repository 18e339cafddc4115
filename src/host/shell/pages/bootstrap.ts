import { readFileSync } from 'node:fs';
import { scriptFile } from '../scripts';
import type { MessengerSettings } from '../page/protocol';
import type { PageOptions } from '../types';

let messenger: string | undefined;

/**
 * The text that runs in every document of a page before its own scripts. Each bootstrap script is the body of a
 * function that sees the messenger as `client`.
 */
export function bootstrapText(options: PageOptions, hosts: string[], drag: boolean): string {
  messenger ??= readFileSync(scriptFile('messenger'), 'utf8').replace(/^\/\/# sourceMappingURL=.*$/m, '');
  const settings: MessengerSettings = { hosts, values: options.values ?? {}, drag };
  const scripts = (options.scripts ?? []).map(
    ({ name, source, subFrames }) =>
      `hostPage.runScript(${JSON.stringify(name)}, ${Boolean(subFrames)}, () => {\n${source}\n});`,
  );
  return [
    '(() => {',
    messenger,
    `const client = hostPage.start(${JSON.stringify(settings)});`,
    'if (!client) return;',
    ...scripts,
    '})();',
  ].join('\n');
}
