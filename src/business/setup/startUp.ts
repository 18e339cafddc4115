import crashReport from '@/common/application/crash-report';
import { mark, pointName, timePhase } from '@/common/application/marks';
import { apmTool, ProcessInfo, UpLoad } from '@/common/monitor';
import { doubleCloud } from '@/common/network/cloudRules/store';
import { sessionBase } from '@/common/network/intercept/sessionBase';
import { CrashQueryService } from '@/common/system/crash';
import { switchTest } from '@/common/system/help/switchTest';
import { systemHelper } from '@/common/system/os/systemHelper';
import { systemInfoV2 } from '@/common/system/os/sysInfo';
import { studentAppConfig } from '@/config/studentAppConfig';
import { localData } from '@/data/localData';
import { memoryData } from '@/data/memoryData';
import { CrashType } from '@/enum/crash';
import { MemoryKey } from '@/enum/storeKeys';
import hostCore from '@/host';
import { sessionHandle } from '@/host/sessionHandle';
import { APPInitLog } from '@/logger';
import { time } from '@/service/time';
import { host } from '@/shell';
import { messageOf } from '@/utils/errors';
import { BeforeClass } from '../BaseLaunchService';
import { askAgainFromHome } from '../BaseLaunchService/network';
import { openable } from '../BaseLaunchService/pages';
import { findSchool, type Reach } from '../BaseLaunchService/schoolInReach';
import { getMainWindow } from '../BaseLaunchService/window';
import { removeUnused } from '../download/unused';
import { beginSession } from '../room/app-flow-entry/login';
import { removeInstaller } from '../upgrade/installer';
import { globalBwController } from './windowFactory';

/** Starts the client after the host is ready. Without a home window, the launch window would stay for ever. */
export async function startUp(): Promise<void> {
  try {
    await openHome();
  } catch (error) {
    APPInitLog.error('start biz setup', error);
    return host.app.fail(error instanceof Error ? error : new Error(messageOf(error)));
  }
  await startServices();
}

/** The steps up to the home window, in their order. Each `await` delays all steps after it. */
async function openHome(): Promise<void> {
  // This comes first: the system looks up only two names at a time, and one without an answer holds up all behind it.
  const network = checkNetwork();
  await beginSession();
  sessionHandle._bootstrap();
  mark(pointName.appReady);
  APPInitLog.info('start biz setup , 【RUNTIME CONFIG】: ', studentAppConfig._config);
  APPInitLog.info('【PROCESS_ENV】: ', process.versions);
  noteStartTime();

  // The client must see the requests of all pages, so this comes before the first page.
  sessionBase.getDefaultIP();
  sessionBase.initIntercept();
  openLaunchWindow();
  mark(pointName.loadLanuch);
  // The time is only asked for later, but the school's report of the start has this mark, too.
  mark(pointName.timeBootstrap);
  await systemInfoV2.init();
  mark(pointName.sysv2Init);
  crashReport._report(CrashType.MainProcess);
  const networkChecked = timePhase('网络检测');
  const { isReached, distrust } = await network;
  networkChecked();
  mark(pointName.baseCheckWork);
  hostCore._initHostBiz();
  new CrashQueryService(globalBwController).init();
  const rulesLoaded = timePhase('双云规则');
  doubleCloud.onChange = askAgainFromHome;
  await doubleCloud.prepareHome(doubleCloud.initLocalRules());
  rulesLoaded();
  mark(pointName.initCourseRules);
  if (!hostCore._getLockStatus()) return hostCore._exit();

  mark(pointName.beforeClassStart);
  const windowCreated = timePhase('课前页创建');
  BeforeClass.createMainWindow(isReached, distrust);
  windowCreated();
  mark(pointName.beforeClassCreated);
}

/**
 * Asks strangers for time and address, and notes in the log whether the school's sites answer. Nobody waits for this. One
 * question follows the other, so that names without an answer never hold up all look-ups of the client.
 */
async function askOthers(): Promise<void> {
  await time._bootstrap();
  await systemInfoV2.getIP();
  await systemHelper.checkNetWork();
}

async function startServices(): Promise<void> {
  getMainWindow()?.once('ready-to-show', () => {
    askOthers().catch((error: unknown) => APPInitLog.error('askOthers', error));
    void time.confirmed.then(removeUnused);
  });
  localData.set('pluginCrashNmu', 0);
  const toolReady = timePhase('配置工具');
  switchTest.init();
  toolReady();
  if (!hostCore._getLockStatus()) return hostCore._exit();

  ProcessInfo.init();
  void removeInstaller();
  UpLoad.startDetection({ loop: -1, extendData: { hi: 5 } });
  await apmTool._bootstrap().catch((error: unknown) => APPInitLog.error('monitoring', error));
  apmTool._log2APM({ perf_apptag: 1 });
  APPInitLog.info('biz setup complete');
}

function noteStartTime(): void {
  const began = memoryData.get(MemoryKey.AppStarTime) ?? Date.now();
  APPInitLog.info(`app初始化完成,用时${(Date.now() - began) / 1000}秒`);
  memoryData.set(MemoryKey.AppReadyTime, Date.now());
  APPInitLog.info('准备打开启动页');
}

function openLaunchWindow(): void {
  const window = globalBwController.createLaunch();
  globalBwController.bw._loadURL(window.id, openable(BeforeClass.pageList().launch));
  window.setSkipTaskbar(false);
}

/** Finds out whether the network leads to the school. Nobody else counts. */
async function checkNetwork(): Promise<Reach> {
  const { isReached, distrust } = await findSchool();
  const online = isReached && host.network.isOnline();
  memoryData.set(MemoryKey.isOnline, online ? 'online' : 'offline');
  APPInitLog.info(
    `[初始化网络检测]是否可通信，结果： ${online ? 'online{在线}' : 'offline{离线}'}`,
    ...(distrust ? [distrust] : []),
  );
  return { isReached: online, distrust };
}
