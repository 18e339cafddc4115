import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { MediaFacts } from '../../sharedIPC/privateChannels';
import type { PageMessenger } from '../../sharedIPC/messenger';
import { createKrvPlayer } from './krvPlayer';
import { rectangleOf } from './native/render';
import { StreamPlayer } from './native/StreamPlayer';

const facts: MediaFacts = {
  isMac: false,
  device: 'Processor',
  osVersion: 'System_10',
  appOs: 'win_stu',
  appName: 'school',
  appVersionCode: '100',
  disableEncryplog: 1,
  disableNewPlayerCache: false,
  defaultStreamServer: 'default.test',
  logsPath: '/log',
  processorFile: '',
};
const rules: Record<string, object> = {
  '/streammedias3': { domain: 'main.test' },
  '/streammediamsgstore': { domain: 'message.test' },
};
const gray = { useWebrtcAudio: 2, WinStuKrtc2NewPlayerEnableCache: 3 };

let lines: unknown[][];
beforeEach(() => {
  lines = [];
  vi.spyOn(console, 'log').mockImplementation((...line) => lines.push(line));
  vi.stubGlobal('window', { ZI2Dodeve: { CommonData: { getGrayConfig: () => gray } } });
});
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

/** The configuration that the native class has recorded last, as text: the order of its fields counts. */
const configuration = (): unknown => lines.findLast(([text]) => String(text).startsWith('[native player]'))?.[1];

function open(changes: Partial<MediaFacts> = {}, match = (url: string): unknown => rules[url]) {
  const memory: Record<string, unknown> = {};
  const client = { callSync: () => ({ ...facts, ...changes }), invoke: vi.fn(async () => 77) };
  const requests = {
    getPCPathConfig: async () => ({ APP_LOG_PATH: '/log', APP_MEDIA_LOG_PATH: '/sdk', APP_VIDEO_BUFFER_PATH: '/b' }),
    executeMethod: vi.fn(async (_name: unknown, options: unknown) => match((options as { url: string }).url)),
    getMemoryData: async (key: unknown) => memory[String(key)],
    setMemoryData: vi.fn(async (key: unknown, value: unknown) => (memory[String(key)] = value)),
    markPoint: vi.fn(),
    downloadFile: vi.fn(),
  };
  return { ...createKrvPlayer(client as unknown as PageMessenger, requests), requests, memory, client };
}

const versions = { app_version: '100', os_version: 'System_10' };

test('each class hands its own configuration to the native one', async () => {
  const { KrvLiveClient, KrvMediaPlayer, KrvMediaPlayerNew } = open();
  await new KrvLiveClient().initSdk('app', 'token', { log_path: '/mine', role_tag: 'anchor' });
  expect(configuration()).toBe(
    JSON.stringify({
      ...{ role_tag: 'anchor', device: 'Processor', source: 'win', net_type: 'wifi', app_name: 'win_stu' },
      ...{ log_path: '/mine', disableEncryplog: 1, ...versions },
      ...{ api_server: 'main.test', recordStartServer: 'main.test', msg_http_server: 'message.test' },
    }),
  );
  await new KrvMediaPlayer().setupPlayerSdk('5', '9', '');
  expect(configuration()).toBe(
    JSON.stringify({
      ...{ lessonId: '5', uid: '9', useWebrtcAudio: 2, logPath: '/log', apiServer: 'main.test' },
      ...{ appId: 'win_stu', ...versions },
    }),
  );
  await new KrvMediaPlayerNew().setupPlayerSdk('5', '9', 'app');
  expect(configuration()).toBe(
    JSON.stringify({
      ...{ uid: '9', room_id: '5', log_path: '/sdk', disableEncryplog: 1, api_server: 'main.test', appId: 'app' },
      ...{ ...versions, app_name: 'school', net_type: 'wifi', device: 'Processor', source: 'win' },
    }),
  );
});

test.each([
  ['a setting', { streamDomain: 'set.test' }, null, 'set.test', 'set.test'],
  ['no rule', {}, {}, undefined, 'default.test'],
  ['a failed request', {}, null, '', ''],
])('the servers with %s', async (_name, changes, answer, older, newer) => {
  const { KrvLiveClient, KrvMediaPlayer, KrvMediaPlayerNew } = open(changes, () => answer);
  const all = [new KrvLiveClient(), new KrvMediaPlayer(), new KrvMediaPlayerNew()];
  expect(await Promise.all(all.map((one) => one.getApiServer()))).toEqual(
    [older, older, newer].map((server) => ({ main: server, message: server })),
  );
});

test('a page has one live client, and its process is listed once', async () => {
  const { KrvLiveClient, KrvMediaPlayerNew, memory, client, requests } = open();
  expect(new KrvLiveClient()).toBe(new KrvLiveClient());
  expect(client.invoke).toHaveBeenCalledOnce();
  await expect.poll(() => memory.PLAYER_PIDS).toBe('77');
  memory.PLAYER_PIDS = '77,5';
  await new KrvMediaPlayerNew().setupPlayerSdk('5', '9');
  await expect.poll(() => requests.setMemoryData.mock.calls[1]).toEqual(['PLAYER_PIDS', '77,5']);
});

test('macOS has the newer player alone', () => {
  const { KrvMediaPlayer, KrvMediaPlayerNew } = open({ isMac: true });
  expect(KrvMediaPlayer).toBe(KrvMediaPlayerNew);
});

test('the newer player builds its play parameters from the present definition', async () => {
  const played = vi.spyOn(StreamPlayer.prototype, 'pullAndPlay').mockReturnValue();
  const { KrvMediaPlayerNew, requests } = open();
  const player = new KrvMediaPlayerNew();
  const list = ['high', 'low'].map((clarity) => ({ clarity, urls: [`${clarity}.m3u8`] }));
  await player.setupPlayerSdk('5', '9', 'app', list, [4], 'high');
  await player.prepareAndPlay(1, 'own.m3u8', true);
  await player.startPlay({ stream_name: 'lesson', current_pos_interval: 200 });
  await player.switchDefinition('low', 7, false);
  await player.replay(8);
  await player.setupPlayerSdk('5', '9');
  await expect(player.replay()).rejects.toThrow('no addresses');

  const all = { protocol: 'player', start_pos: 0, current_pos_interval: 1000, m3u8_dir_path: '/b', cacheEnable: 3 };
  expect(played.mock.calls).toEqual([
    [1, { ...all, cdn_url: 'own.m3u8' }],
    ['lesson', { ...all, cdn_url_list: ['high.m3u8'], ai_postion_vector: [4], current_pos_interval: 200 }],
    [expect.anything(), { ...all, cdn_url_list: ['low.m3u8'], ai_postion_vector: [4], start_pos: 8 }],
  ]);
  const mark = ['electronAPM', { poin: 'video_cache', data: { point: 'video_cache', cache: 3 } }];
  expect(requests.markPoint.mock.calls).toEqual([mark, mark, mark, mark]);
});

test('the switches are 0 without the lesson’s data, and the cache also when it is disabled', async () => {
  expect(new (open({ disableNewPlayerCache: true }).KrvMediaPlayerNew)().getEnableCache()).toBe(0);
  vi.stubGlobal('window', { ZI2Dodeve: {} });
  const player = new (open().KrvMediaPlayerNew)();
  expect([player.getEnableCache(), await player.getMediaUseRtcAudio()]).toEqual([0, 0]);
});

test.each([
  ['60,0,40,30', [60, 0, 40, 30]],
  ['-10,40,500,500', [0, 40, 100, 10]],
  ['200,0,10,10', [0, 0, 100, 50]],
  ['1,2,x,4', [0, 0, 100, 50]],
  ['', [0, 0, 100, 50]],
])('the scissor "%s" of a picture of 100 by 50', (scissor, rectangle) => {
  expect(rectangleOf(scissor.split(','), 100, 50)).toEqual(rectangle);
});
