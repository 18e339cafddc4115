import { expect } from 'vitest';
import { hearsNothing, heardAtHome, home, isGone, listenAtHome, windowOf } from './surroundings';
import type { Case, Cases, Surroundings } from './types';

const done = { errNo: 0, errMsg: '' };

const hasSize = (width: number, height: number) => (around: Surroundings) =>
  expect.poll(async () => (await windowOf(around))?.bounds).toMatchObject({ width, height });

/** Sets a small minimum size, since the minimum takes precedence over the maximum. */
const withSmallLimit = ({ client, page }: Surroundings) =>
  client.run(page, 'KCefClient.invokeMethod("SetMinSize", { width: 500, height: 400 })');

const layer = ({ client, page }: Surroundings) =>
  client.run(
    page,
    `(() => {
      const layer = document.getElementById('EyeproModeDom');
      return layer && [layer.className, getComputedStyle(layer).backgroundColor];
    })()`,
  );

const tellsHome = (args: unknown[]): Case => ({
  args,
  inOwnWindow: true,
  given: (around) => listenAtHome(around, 'OnExitVideoShow'),
  async shows(around) {
    await isGone(around);
    const { id } = await home(around);
    expect(await heardAtHome(around)).toEqual([{ name: 'OnExitVideoShow', arg: [around.window, args], fromid: id }]);
  },
});

export const windowCases = {
  Max: [
    { name: 'on', inOwnWindow: true, hears: ['RetMax', { ...done, isFullScreen: true }] },
    // All windows share one flag, so it turns off although this window was never maximised.
    { name: 'off', inOwnWindow: true, hears: ['RetMax', { ...done, isFullScreen: false }], shows: hasSize(1070, 680) },
  ],
  Mini: [
    {
      inOwnWindow: true,
      hears: ['RetMini', done],
      shows: (around) => around.client.waitFor(async () => (await windowOf(around))?.visible === false),
    },
  ],
  SetMaxSize: [
    { args: [{ width: 600, height: 500 }], inOwnWindow: true, given: withSmallLimit, shows: hasSize(600, 500) },
    { name: 'without a size', args: [{}], inOwnWindow: true, given: withSmallLimit, shows: hasSize(900, 680) },
  ],
  SetMinSize: [{ args: ['{"width":1200,"height":700}'], inOwnWindow: true, shows: hasSize(1200, 700) }],
  onDragAreaMouse: [{ logs: 'onDragAreaMouse' }],
  setBrowserWindowResetZoom: [{ logs: 'setBrowserWindowResetZoom' }],
  IsSupportEyepro: [{ hears: ['RetIsSupportEyepro', { IsSupport: true, EyeState: true }] }],
  EyeproMode: [
    {
      name: 'on',
      args: [1, 0, 10, 20, 30],
      shows: (around) => expect.poll(() => layer(around)).toEqual(['EyeproModeDom EyeproModeShow', 'rgb(10, 20, 30)']),
    },
    {
      name: 'off',
      args: ['1'],
      shows: (around) =>
        expect.poll(() => layer(around)).toEqual([expect.stringContaining('EyeproModehide'), 'rgb(10, 20, 30)']),
    },
  ],
  ErrorExit: [{ inOwnWindow: true, shows: isGone }],
  VideoShowExit: [tellsHome(['seen'])],
  ExitClassRoom: [tellsHome(['left', 2])],
  ExitStudentInfo: [
    { inOwnClient: true, shows: async ({ client }) => expect(await client.ended).toMatchObject({ code: 0 }) },
  ],
  // The home window does not change while a second window is open.
  AppLoadFail: [{ logs: '页面加载失败，但教室已打开，不执行操作' }],
  offline: [{ args: ['offline'], logs: '离线，但教室已打开,不操作mainWidows' }],
  online: [{ args: ['online'], logs: 'APP_GLOBAL_EVENTS: APP_ONLINE' }],
  IsNetWorkAlive: [{ hears: ['RetIsNetWorkAlive', { isAlive: true }] }],
  ReloadPage: [
    {
      name: 'after an error page',
      async given({ client, school }) {
        school.requests.length = 0;
        await client.do('store', { set: { offlineCachOrErrorPage: { state: 'yes' } } });
      },
      async shows({ client, school }) {
        await school.waitFor({ path: '/home' });
        await client.do('store', { set: { offlineCachOrErrorPage: { state: 'no' } } });
      },
    },
    { name: 'otherwise', shows: hearsNothing },
  ],
} satisfies Cases;
