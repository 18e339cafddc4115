import startAppManager from '@/business/app-manager';
import { serveOfflineLessons } from '@/business/download/offline-courseware';
import initAllLogger from '@/business/setup/initAllLogger';
import initBiz from '@/business/setup/initBiz';
import { mark, pointName } from '@/common/application/marks';
import { APP_EXE_ROOT_PATH, STATIC_PATH } from '@/config/paths';
import { studentAppConfig } from '@/config/studentAppConfig';
import { dataService } from '@/data/dataService';
import hostCore from '@/host';
import { host } from '@/shell';
import { serveHomeStorage, startLessonServices } from '@/hybrid/main/pageObject';
import { storeService } from '@/hybrid/main/store';
import { serveCoursewarePages } from '@/service/localServer';

/** Sets the client up before the host is ready. The order matters. */
export async function APPSetup(): Promise<void> {
  initAllLogger().catch((error: unknown) => console.error('initLogger catch error', error));
  mark(pointName.appSetupStart);
  dataService._bootstrap();
  mark(pointName.dataBootstrapEnd);
  // Native parts are loaded by their bare names from the executable's folder.
  process.chdir(APP_EXE_ROOT_PATH);
  hostCore._bootstrap(studentAppConfig);
  mark(pointName.electronBootstrapEnd);
  host.session.serveFolder(STATIC_PATH, 'static');
  serveCoursewarePages();
  serveOfflineLessons();
  storeService._start();
  startLessonServices();
  serveHomeStorage();
  await startAppManager();
  mark(pointName.initAppManagerEnd);
  await initBiz();
}
