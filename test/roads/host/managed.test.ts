// Browsers whose administrators forbid what the client needs, and a browser that talks to nobody but the school.
import { spawnSync } from 'node:child_process';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { expect, test } from 'vitest';
import { findBrowser } from '@/shell/browser/find';
import { startClient, type ClientOptions } from '@test/support/client';
import { homeWindow, ownFolder, schoolOfFile } from '@test/support/home';
import { testFolder } from '@test/support/tracks';

const school = await schoolOfFile();

const browser = findBrowser(process.env.CLIENT_BROWSER);
/**
 * The policies are laid into a mount namespace of their own, which takes rights that not every
 * system gives. A trial run that does nothing but call true settles whether the tests can run.
 */
const canHide = browser.name === 'Chromium' && spawnSync('unshare', ['--mount', 'true']).status === 0;

async function script(name: string, text: string): Promise<string> {
  const path = join(await testFolder(), name);
  await writeFile(path, `#!/bin/sh\n${text}\n`, { mode: 0o755 });
  return path;
}

/** Starts a client that sees these policies in a folder of the system. Nobody else does. */
async function startManaged(folder: string, policies: string, options?: Partial<ClientOptions>) {
  // The root is the first folder below /etc: /etc/chromium/policies/managed gives /etc/chromium,
  // and /etc/opt/chrome/policies/managed gives /etc/opt.
  const [, root] = /^(\/etc\/\w+)/.exec(folder)!;
  // The empty tmpfs hides what the root really holds, so the machine's own policies there play no
  // part. The text comes through a variable, so its quotes need no escaping.
  const lay = `mount -t tmpfs none ${root} && mkdir -p ${folder} && printf %s "$POLICIES" > ${folder}/school.json`;
  // The inner shell gets the path of Node as $0 and the client's arguments as $@. Each exec
  // replaces the shell before it, so a signal to this process reaches the client itself.
  const exe = await script('node', `exec unshare --mount sh -c '${lay} && exec "$0" "$@"' "${process.execPath}" "$@"`);
  const main = resolve('dist/client/src/index/main.js');
  const env = { KRV_CONFIG_MODE: 'core', POLICIES: policies, ...options?.env };
  // env stands last because the spread options may hold an env too, which would replace the whole
  // object and drop POLICIES.
  return startClient({ school, program: { exe, main }, ...options, env });
}

test.skipIf(!canHide)('a pupil whose browser is forbidden learns what the administrator has to allow', async () => {
  // Each pair holds the text of a policy file and the setting that the message must ask for.
  const cases = [
    ['{"RemoteDebuggingAllowed": false}', 'RemoteDebuggingAllowed = true'],
    ['{"DeveloperToolsAvailability": 2}', 'DeveloperToolsAvailability = 1'],
    ['{"DefaultJavaScriptSetting": 2, "JavaScriptAllowedForUrls": ["korvani.test"]}', 'DefaultJavaScriptSetting = 1'],
    [
      '{"URLBlocklist": ["*"], "URLAllowlist": ["korvani.test"]}',
      'URLBlocklist / URLAllowlist = [..., "isolated-app://*", "client.invalid"]',
    ],
    [
      '{"DefaultControlledFrameSetting": 2, "ControlledFrameAllowedForUrls": ["https://korvani.test"]}',
      'DefaultControlledFrameSetting = 1',
    ],
    // The client cannot read these, and hears of them from the browser alone.
    ['{"RemoteDebuggingAllowed": false} // since autumn', 'RemoteDebuggingAllowed = true'],
    ['{"DefaultControlledFrameSetting": 2} // since autumn', 'DefaultControlledFrameSetting = 1'],
    ['{"DeveloperToolsDisabled": true}', 'DeveloperToolsAvailability = 1'],
  ];
  for (const [policies, wish] of cases) {
    const client = await startManaged('/etc/chromium/policies/managed', policies);
    const { code, stderr } = await client.ended;
    expect([code, stderr]).toEqual([1, expect.stringMatching(/^这台电脑的管理策略不允许.*显示客户端。/)]);
    // The setting follows the last full-width colon. None of the wishes contains one, so the last
    // piece is the whole wish.
    expect(stderr.trimEnd().split('：').at(-1)).toBe(wish);
  }
});

test.skipIf(!canHide)('a browser that no policy forbids takes its place, and calls nobody but the school', async () => {
  const log = join(await testFolder(), 'net.json');
  // This script prints a version line and ends whatever it is asked, so it can never show a
  // window.
  const forbidden = await script('google-chrome', 'echo Google Chrome 156.0.8078.73');
  const free = await script('chromium', `exec "${browser.path}" --log-net-log="${log}" "$@"`);
  const dataDir = await testFolder();
  await mkdir(join(ownFolder({ dataDir }), 'browser'), { recursive: true });
  // The data folder names the forbidden browser and already has a profile folder. The test can
  // only pass if the client leaves that browser for the one on PATH, as nothing else writes the
  // log.
  await writeFile(join(ownFolder({ dataDir }), 'engine.json'), JSON.stringify({ path: forbidden }));
  const client = await startManaged('/etc/opt/chrome/policies/managed', '{"DeveloperToolsAvailability": 2}', {
    dataDir,
    env: { CLIENT_BROWSER: undefined, PATH: `${dirname(free)}:${process.env.PATH}` },
  });
  await homeWindow(client);
  await client.kill('SIGTERM');
  const asked = [...(await readFile(log, 'utf8')).matchAll(/"host":"https?:\/\/([^":]+)/g)].map(([, host]) => host);
  // The last of these stands for names that lead nowhere.
  expect(new Set([...asked, '~notfound'])).toEqual(new Set(['127.0.0.1', '~notfound']));
});
