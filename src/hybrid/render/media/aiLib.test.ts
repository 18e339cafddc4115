import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAiLib } from './aiLib';

const MD5 = '0123456789abcdef0123456789ABCDEF';

function open({ model = '', root = '/data', fetched = '/unpacked' as unknown }) {
  const paths = { APP_EXE_ROOT_PATH: '/exe', APP_USER_LOCAL_LECTURE_PATH: root, APP_USER_LOCAL_DOWNLOAD_PATH: root };
  const requests = {
    getPCPathConfig: async () => paths,
    getMemoryData: async (key: unknown) => (key === 'AIModelPath' ? model : null),
    downloadFile: vi.fn(async () => fetched),
    executeMethod: vi.fn(),
    setMemoryData: vi.fn(),
    markPoint: vi.fn(),
  };
  return { hooks: createAiLib(requests, false).actions!, requests };
}

beforeEach(() => void vi.spyOn(console, 'log').mockReturnValue());
afterEach(() => void vi.unstubAllGlobals());

test.each([
  ['C:\\models\\é', 'lecture', 'C:/models/é'],
  ['C:\\模型', 'lecture', '/exe'],
  ['', 'lecture', '/exe'],
  ['/models', 'origin', '/exe'],
  ['/models', null, '/models'],
  ['', null, ''],
])('models in "%s" with the mode %s are looked for in "%s"', async (model, mode, path) => {
  vi.stubGlobal('window', { ZI2Dodeve: { CommonData: mode && { getAIConfig: () => ({ path: mode }) } } });
  expect(await open({ model }).hooks.getMd5Paths()).toEqual([{ modifyTime: expect.any(Number) as number, path }]);
});

test.each([
  ['/data', `/data/AI/5_${MD5}`, '/data/5'],
  ['C:\\data', `C:\\data\\AI\\5_${MD5}`, 'C:\\data\\5'],
])('an archive is unpacked below %s and deciphered', async (root, directory, tempDirectory) => {
  const { hooks, requests } = open({ root });
  expect(await hooks.download('url', MD5)).toEqual({ data: '/unpacked', status: 0 });
  expect(requests.downloadFile.mock.calls).toEqual([[{ url: 'url', directory, tempDirectory, filename: `5_${MD5}` }]]);
  expect(requests.executeMethod.mock.calls).toEqual([['decryptAI', '/unpacked']]);
});

test.each([
  ['a digest that leads elsewhere', `${MD5}/../..`, '/unpacked', ''],
  ['a failed download', MD5, '', ''],
  ['a failed request', MD5, {}, {}],
])('%s gives no folder, and nothing is deciphered', async (_name, md5, fetched, data) => {
  const { hooks, requests } = open({ fetched });
  expect(await hooks.download('url', md5)).toEqual({ data, status: 0 });
  expect(requests.executeMethod).not.toHaveBeenCalled();
});
