import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, it, vi } from 'vitest';
import { GRAY_SWITCH_KEYS } from '@/config/businessConfig';
import { ApmSwitchMatch } from '@/common/network/switches/apmSwitchMatch';
import { LocalLoadManager } from './LocalLoadManager';
import { PreloadHelper } from './PreloadHelper';

const dest = await mkdtemp(join(tmpdir(), 'loader-'));
afterAll(() => rm(dest, { recursive: true }));
const root = join(dest, 'room/hash');
await mkdir(join(root, 'js'), { recursive: true });
for (const file of ['js/main.js', 'icon.png', 'index.html', '../secret.js']) await writeFile(join(root, file), file);

const origin = 'https://static.korvani.test';
const prefix = {
  host: origin,
  prefix_path: '/fe/modules',
  room: { host: '', prefix_path: '', routes: ['/room/list.html', '/room/index.html'] },
};

/** Makes a manager with the module "room" on disk and the given configuration of the school. */
async function loader(talvik: object, switched: unknown = 1) {
  const { PC_GLOBAL_CONFIG, PC_OFFLINE_RESOURCES } = GRAY_SWITCH_KEYS;
  ApmSwitchMatch.saveConfig2LocalData(PC_GLOBAL_CONFIG, JSON.stringify({ pcskyform: { talvik } }));
  ApmSwitchMatch.saveConfig2LocalData(PC_OFFLINE_RESOURCES, switched);
  const helper = new PreloadHelper({}, () => {}, dest);
  const bootstrap = vi.spyOn(helper, '_bootstrap').mockImplementation(() => {});
  vi.spyOn(helper, '_queryPrefix').mockReturnValue(prefix);
  vi.spyOn(helper, 'query').mockResolvedValue({ root, cacheList: ['index.html'] });
  const manager = new LocalLoadManager(helper);
  manager._initProtocol();
  await manager.init();
  return { manager, bootstrap };
}

it.each([
  [{ open: true }, 1, true],
  [{ open: true }, 0, false],
  [{ open: true }, true, false],
  [{ open: false }, 1, false],
  [{}, 1, false],
])('%j with the switch at %j: served is %j', async (talvik, switched, served) => {
  const { manager, bootstrap } = await loader(talvik, switched);
  expect(bootstrap).toHaveBeenCalledTimes(served ? 1 : 0);
  expect(manager.prefixMatch(`${origin}/fe/modules/room/js/main.js`)).toBe(served);
  expect(manager.prefixMatch(`${origin}/fe/other/room/js/main.js`)).toBe(false);
});

it('leaves everything to the net if the configuration cannot be read', async () => {
  ApmSwitchMatch.saveConfig2LocalData(GRAY_SWITCH_KEYS.PC_GLOBAL_CONFIG, '{"pcskyform');
  const helper = new PreloadHelper({}, () => {}, dest);
  const bootstrap = vi.spyOn(helper, '_bootstrap');
  await new LocalLoadManager(helper).init();
  expect(bootstrap).not.toHaveBeenCalled();
});

it('serves the files in the folders of a module, and nothing else', async () => {
  const { manager } = await loader({ open: true, modules: ['closed'] });
  const at = (path: string): Promise<string> => manager.urlReplace(`${origin}/fe/modules/${path}`);
  expect(await at('room/js/main.js?v=1#x')).toBe(
    'preloadcached://static.korvani.test/fe/modules/room/js/main.js?v=1#x',
  );
  for (const path of [
    'room/js/none.js',
    'room/icon.png',
    'room/index.html',
    'room/js/main.js?page=a.html',
    'closed/js/main.js',
    'room/js/..%2f..%2fsecret.js',
    'room/js/%2e%2e/%2e%2e/secret.js',
  ]) {
    expect([path, await at(path)]).toEqual([path, '']);
  }
  expect(await manager.urlReplace('http://static.korvani.test/fe/modules/room/js/main.js')).toBe('');
  expect(manager._entry('room', 'index')).toBe(`${origin}/fe/modules/room/index.html`);
  expect([manager._entry('room', 'none'), manager._entry('none', 'index')]).toEqual(['', '']);
});
