import startAppManager from '@/business/app-manager';
import { getThemeFileById, getThemePath } from '@/business/download/themeLookup';
import initAllLogger from '@/business/setup/initAllLogger';
import initBiz from '@/business/setup/initBiz';
import { steps } from '@/business/setup/steps';
import { mark, pointName } from '@/common/application/marks';
import { APP_EXE_ROOT_PATH, STATIC_PATH } from '@/config/paths';
import { studentAppConfig } from '@/config/studentAppConfig';
import { connectCommonData } from '@/data/commonData';
import { dataService } from '@/data/dataService';
import hostCore from '@/host';
import { host } from '@/shell';
import { storeService } from '@/hybrid/main/store';
import { serveCoursewarePages } from '@/service/localServer';
import { connectFiles } from './connectFiles';
import { connectHome } from './connectHome';
import { connectRequests } from './connectRequests';
import { connectRooms } from './connectRooms';
import { connectSystem } from './connectSystem';

/** Sets the client up, in its order, before the host says that it is ready. */
export async function APPSetup(): Promise<void> {
  initAllLogger().catch((error: unknown) => console.error('initLogger catch error', error));
  mark(pointName.appSetupStart);
  dataService._bootstrap();
  mark(pointName.dataBootstrapEnd);
  // Native parts are found beside the executable by their bare names.
  process.chdir(APP_EXE_ROOT_PATH);
  hostCore._bootstrap(studentAppConfig);
  mark(pointName.electronBootstrapEnd);
  connect();
  await startAppManager();
  mark(pointName.initAppManagerEnd);
  await initBiz();
}

/** What pages find, and services for modules that cannot import them. */
function connect(): void {
  host.session.serveFolder(STATIC_PATH, 'static');
  serveCoursewarePages();
  storeService._start();
  connectFiles();
  connectRequests();
  connectSystem();
  connectHome();
  connectRooms();
  connectCommonData({ getAllRules: () => steps.getAllRules(), getThemePath, getThemeFileById });
}
