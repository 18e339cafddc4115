import { readFileSync } from 'node:fs';
import type { Hosts } from '../rights';
import { scriptFile } from '../scripts';
import type { MessengerSettings } from '../inBrowser/protocol';
import type { PageOptions } from '../types';

const textOf = (name: 'messenger' | 'noBrowser'): string =>
  readFileSync(scriptFile(name), 'utf8').replace(/^\/\/# sourceMappingURL=.*$/m, '');

let messenger: string | undefined;
let guard: string | undefined;

/** Returns the script that keeps the browser out of every document, with a name for the world in which it runs. */
export function guardScript({ hosts, serviceHosts }: Hosts): { source: string; worldName: string } {
  guard ??= textOf('noBrowser');
  const calls = `hostPage.keepBrowserOut();\nhostPage.limitAddresses(${JSON.stringify({ hosts, serviceHosts })});`;
  return { source: `(() => {\n${guard}\n${calls}\n})();`, worldName: 'client' };
}

/**
 * Returns the script that runs in every document of a page before the page's own scripts. Each bootstrap script is the
 * body of a function, and finds the messenger as `client`.
 */
export function bootstrapText(options: PageOptions, settings: Omit<MessengerSettings, 'values'>): string {
  messenger ??= textOf('messenger');
  const all: MessengerSettings = { ...settings, values: options.values ?? {} };
  const scripts = (options.scripts ?? []).map(
    ({ name, source, subFrames }) =>
      `hostPage.runScript(${JSON.stringify(name)}, ${Boolean(subFrames)}, () => {\n${source}\n});`,
  );
  return [
    '(() => {',
    messenger,
    'hostPage.listenForGood(() => {',
    `const client = hostPage.start(${JSON.stringify(all)});`,
    'if (!client) return;',
    ...scripts,
    '});',
    '})();',
  ].join('\n');
}
