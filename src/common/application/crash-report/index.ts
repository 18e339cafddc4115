import dayjs from 'dayjs';
import { CrashRptNode } from '@/addons';
import natives from '@/addons/natives';
import { CRASH_EXITS, CRASH_START_SUCCESS, type CrashParams, CrashReporter } from '@/addons/natives/crashReporter';
import { CRASH, CRASH_COLLECTION } from '@/apis';
import { APP_USER_LOCAL_Crash_LOG_PATH } from '@/config/paths';
import { runtimeConfig } from '@/config/runtimeConfig';
import { localData } from '@/data/localData';
import { LocalDataKey, MemoryKey } from '@/enum/storeKeys';
import { memoryData } from '@/data/memoryData';
import { CrashType } from '@/enum/crash';
import { CrashNodeLog as log } from '@/logger';
import type { HostPage, Sender } from '@/shell';
import { isMac } from '@/utils/platform';
import { sendCrashes } from './sendCrashes';

/** Starts the reporter of one process, with a record that says whose crashes they are. */
export class CrashReport {
  isCreated = false;
  crashType: CrashType | undefined;
  /** Pages whose address contains the word report their crashes under this type. */
  readonly listType = { BeforeClass: 'front-win-client' };

  constructor(private readonly reporter = CrashRptNode) {}

  _report(type: CrashType, url?: string): void {
    this.crashType = url?.includes(this.listType.BeforeClass) ? CrashType.BeforeClass : type;
    if (!this.isCreated) this._start();
  }

  _initParams(): CrashParams {
    const { appName, appOs, appVersion, appVersionCode, envType = 'Release' } = runtimeConfig;
    const stored = localData.get<{ uid?: string | number }>(LocalDataKey.APP_INFO)?.uid ?? '0';
    const uid = stored || memoryData.get(MemoryKey.UID);
    if (!uid) log.error('[crash监控] 没有获取到uid');
    const system = localData.get<string>('systemTypeName') ?? 'defwin7';
    return {
      url: CRASH,
      type: 'crash',
      uid: uid ?? '',
      version: `${appVersion}_${appVersionCode}`,
      source: appOs,
      // By "electron" after the name, the school tells the client's crashes from those of plug-ins.
      logId: `${appName}_electron${dayjs().format('{YYYY}-MM-DD_HH:mm:ss')}_${stored}_${system}_${this.crashType}`,
      trueUid: stored,
      did: stored,
      isUpLoad: envType === 'Release',
      uploadCrash: true,
      appName,
      isdebug: false,
      host: CRASH_COLLECTION,
      channel: 'website',
      rootPath: APP_USER_LOCAL_Crash_LOG_PATH,
    };
  }

  _start(): void {
    try {
      const record = this._initParams();
      log.info('[crash监控] 入参', JSON.stringify(record));
      const answer = this.startReporter(record);
      this.isCreated = answer === CRASH_START_SUCCESS;
      if (answer === CRASH_EXITS) return log.info('[crash监控] 此BW或BV已启动过监控程序，不在重复启动', answer);
      if (!this.isCreated) return log.info('[crash监控] 监控初始化失败 CrashNodeData不存在', answer);
      log.info('[crash监控] 监控启动成功');
      this.reporter.onRecord = () => void sendCrashes(record.rootPath);
      // A main process that has crashed could not send its record, so the next one does.
      if (this.crashType === CrashType.MainProcess) void sendCrashes(record.rootPath);
    } catch (error) {
      log.error('[crash监控] 监控初始化失败, 错误详情', error);
    }
  }

  /** @offered */
  _uninit(): void {
    this.reporter.UnInitCrashRpt();
  }

  private startReporter(record: CrashParams): number {
    if (!isMac || this.reporter !== CrashRptNode) return this.reporter.InitCrashRpt(record);
    const { apmAppId = '', appName, apmAppName: name = appName } = runtimeConfig;
    return natives.utils.initCrash(apmAppId, name, { ...record, identifier: name, crash_type: this.crashType });
  }
}

const ofPages = new WeakMap<HostPage, CrashReporter>();

function reporterOf(page: HostPage): CrashReporter {
  const reporter: CrashReporter =
    ofPages.get(page) ??
    new CrashReporter((crashed) =>
      page.on('gone', (details) => {
        if (details.reason !== 'clean-exit') crashed(details, 'page');
        // A page that is loaded again has a new process, for which its bootstrap script asks again.
        reporter.UnInitCrashRpt();
      }),
    );
  ofPages.set(page, reporter);
  return reporter;
}

/** Pages have no native parts, so the main process watches each page whose bootstrap script asks for it. */
export function reportPage({ page, frame }: Sender, kind: unknown): void {
  const type = Object.values(CrashType).find((known) => known === kind);
  if (type && frame.isTop) new CrashReport(reporterOf(page))._report(type, frame.url);
}

export default new CrashReport();
