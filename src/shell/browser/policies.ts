// Schools manage the browsers of their machines. Some of their policies forbid what the client needs.
import { execFileSync } from 'node:child_process';
import { existsSync, readFileSync, readdirSync } from 'node:fs';
import { userInfo } from 'node:os';
import { join } from 'node:path';
import { mapValues } from 'lodash-es';
import { LOCAL_HOST } from '../addresses/hosts';
import { registryTree } from '../system/windows';

type Values = Record<string, unknown>;

const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** When a policy forbids the client, and how the administrator can allow it. Numbers are texts in the registry. */
const needed = {
  RemoteDebuggingAllowed: {
    forbids: ({ RemoteDebuggingAllowed: value }: Values) => value === false || value === '0x0',
    wish: 'RemoteDebuggingAllowed = true',
  },
  DeveloperToolsAvailability: {
    forbids: ({ DeveloperToolsAvailability: value }: Values) => value === 2 || value === '0x2',
    wish: 'DeveloperToolsAvailability = 1',
  },
  // No list of allowed addresses can name the client's own pages, unless it allows all.
  DefaultJavaScriptSetting: {
    forbids: ({ DefaultJavaScriptSetting: value, JavaScriptAllowedForUrls: allowed }: Values) =>
      (value === 2 || value === '0x2') && !listIn(allowed).includes('*'),
    wish: 'DefaultJavaScriptSetting = 1',
  },
  // The client's address is made by chance, so that only "*" can name it.
  DefaultControlledFrameSetting: {
    forbids: ({ DefaultControlledFrameSetting: value, ControlledFrameAllowedForUrls: allowed }: Values) =>
      (value === 2 || value === '0x2') && !listIn(allowed).includes('*'),
    wish: 'DefaultControlledFrameSetting = 1',
  },
  // Where all addresses are blocked but a few, the client's own pages are blocked as well.
  URLBlocklist: {
    forbids: ({ URLBlocklist: blocked, URLAllowlist: allowed }: Values) =>
      listIn(blocked).includes('*') && !listIn(allowed).some((entry) => /^(\*$|isolated-app:)/.test(String(entry))),
    wish: `URLBlocklist / URLAllowlist = [..., "isolated-app://*", "${LOCAL_HOST}"]`,
  },
};

export type Policy = keyof typeof needed;
const names = Object.keys(needed) as Policy[];

/** Where the policies for a browser lie, by what it calls itself. Other browsers have none that the client knows. */
const places: Partial<Record<string, { linux: string; win32: string; darwin: string }>> = {
  Chromium: { linux: 'chromium', win32: 'Chromium', darwin: 'org.chromium.Chromium' },
  'Google Chrome': { linux: 'opt/chrome', win32: 'Google\\Chrome', darwin: 'com.google.Chrome' },
  'Microsoft Edge': { linux: 'opt/edge', win32: 'Microsoft\\Edge', darwin: 'com.microsoft.Edge' },
};

function parsed(read: () => string): Values {
  try {
    return JSON.parse(read()) as Values;
  } catch {
    // If this hides a policy, the browser itself refuses the client.
    return {};
  }
}

function inFolder(folder: string): Values[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder)
    .sort()
    .map((name) => parsed(() => readFileSync(join(folder, name), 'utf8')));
}

function inPropertyList(file: string): Values {
  if (!existsSync(file)) return {};
  return parsed(() => execFileSync('plutil', ['-convert', 'json', '-o', '-', file], { encoding: 'utf8' }));
}

/** In the registry, each list has a key of its own below the browser's key. */
function inRegistry(key: string): Values {
  // One call reads everything, because each call starts a program.
  const { '': own = new Map<string, string>(), ...lists } = Object.fromEntries(registryTree(key));
  return { ...mapValues(lists, (texts) => [...texts.values()]), ...Object.fromEntries(own) };
}

/** Returns what is set at several places. If a policy is set twice, the later place counts. */
function valuesFor(browser: string): Values[] {
  const place = places[browser];
  if (!place) return [];
  if (process.platform === 'win32') {
    return ['HKCU', 'HKLM'].map((hive) => inRegistry(`${hive}\\Software\\Policies\\${place.win32}`));
  }
  if (process.platform !== 'darwin') return inFolder(`/etc/${place.linux}/policies/managed`);
  const folder = '/Library/Managed Preferences';
  return [folder, join(folder, userInfo().username)].map((one) => inPropertyList(join(one, `${place.darwin}.plist`)));
}

/** Returns the policies that keep a browser from showing the client. */
export function policiesAgainst(browser: string): Policy[] {
  const values = Object.assign({}, ...valuesFor(browser)) as Values;
  return names.filter((name) => needed[name].forbids(values));
}

/** The documents of windows get no frames that could show a page. */
export class NoFrames extends Error {}

/** Returns the policy by which the browser refuses to show the client, which may also come from a server. */
export function refusedBy(error: Error): Policy | undefined {
  if (error instanceof NoFrames) return 'DefaultControlledFrameSetting';
  return error.message === 'Target.attachToTarget: Not allowed' ? 'DeveloperToolsAvailability' : undefined;
}

/** Returns a message that the pupil can hand on to those who manage the machine. */
export function askAdministrator(policies: readonly Policy[], browser = ''): string {
  const wishes = policies.map((name) => needed[name].wish).join('，');
  const shown = browser ? ` ${browser} ` : '浏览器';
  return `这台电脑的管理策略不允许${shown}显示客户端。请管理员删除以下策略，或者这样设置：${wishes}`;
}
