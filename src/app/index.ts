// Another process entry: the same client, started through the hooks of `src/bridge`.
import { boot } from '@/index/boot';
import { print } from '@/utils/print';

boot(async (setUp) => {
  // The modules of `src/bridge` read the configuration as soon as they are loaded.
  const { App, AppEvent } = await import('@/bridge');
  await new Promise<void>((done) => {
    new App({
      setup: () => setUp().then(done),
      indexLaunched() {
        print('indexLaunched');
        AppEvent.on('APP_OFFLINE', () => print('app offline'));
        AppEvent.on('APP_ONLINE', () => print('app online'));
      },
      appReady: () => print('appReady'),
    }).start();
  });
});
