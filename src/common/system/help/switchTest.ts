import { KRV } from '@/apis';
import { isWebAddress } from '@/common/application/windows/open';
import { hearOwnPage, showOwnPage } from '@/common/application/windows/ownPage';
import { pageScripts } from '@/common/application/windows/pageScripts';
import { SuperWindow } from '@/common/application/windows/SuperWindow';
import { APP_CONFIG } from '@/config/businessConfig';
import { isDev } from '@/config/devMode';
import { readRuntimeFile, readRuntimeRecord, RUNTIME_FILE } from '@/config/runtimeFile';
import { SwitchTestLog as log } from '@/logger';
import { host } from '@/shell';
import { isMac } from '@/utils/platform';
import { writeWholeSync } from '@/utils/writeWhole';

type Values = Record<string, unknown>;

const text = (value: unknown): string => (typeof value === 'string' ? value : '');
const address = (value: unknown): string => text(value) || KRV;
const flag = (value: unknown): number => (value === 1 ? 1 : 0);

/**
 * With an address that is not a web address, the next start would show no page. Then no keys would be heard that could
 * open this tool again.
 */
function schoolAddress(value: unknown): string {
  const url = address(value);
  if (!isWebAddress(url) || !URL.canParse(url)) throw new Error(`appHost is no web address: ${url}`);
  return url;
}

/** The keys that the tool may change, and how each turns the page's value into its own. */
const editable = {
  appHost: schoolAddress,
  appMainHome: address,
  tips: flag,
  opendev: flag,
  openBVDevTool: flag,
  crashView: flag,
  streamDomain: text,
  ImgFilePath: text,
  logOpenAll: flag,
};

/**
 * The configuration tool. With it, a tester changes a few keys of the runtime file, which take effect at the next
 * start.
 */
export class SwitchTest {
  private isOpen = false;

  constructor(private readonly path = RUNTIME_FILE) {}

  init(): void {
    if (isDev) return log.info('[环境切换] - 开发环境不启用配置工具');
    log.info('[环境切换] -注册切换环境快捷键 Ctrl+J+K+L | Command+J+K+L');
    host.shortcuts.register(`${isMac ? 'Meta' : 'Ctrl'}+J+K+L`, () => this.openWindow());
  }

  openWindow(): void {
    if (this.isOpen) return log.info('[环境切换] - 窗口已打开，不在重复打开');
    const look = { width: 500, height: 640, show: true, backgroundColor: 'transparent', title: '配置工具' };
    const window = SuperWindow.createBrowserWindow({ ...look, page: pageScripts('builtIn') });
    const { page } = window;
    this.isOpen = true;
    window.on('closed', () => (this.isOpen = false));
    hearOwnPage(window, {
      SET_CONFIG: (values) => page.send('SET_CONFIG_RESULT', this.saveAppConfig(values as Values)),
    });
    page.on('load-finished', () => page.send('INIT_DATA', this.shownRecord()));
    showOwnPage(window, APP_CONFIG.switchTest);
  }

  /** Returns whether the values were saved. If not, the file is as it was. */
  saveAppConfig(values: Values): boolean {
    log.info(`[环境切换] - 保存配置数据到${this.path}`);
    try {
      const record = readRuntimeRecord(this.path);
      for (const [key, valueOf] of Object.entries(editable)) if (key in values) record[key] = valueOf(values[key]);
      // The logs use this switch under another name.
      if ('logOpenAll' in values) record.logLevelOpenAll = record.logOpenAll;
      writeWholeSync(this.path, JSON.stringify(record, null, 2));
      return true;
    } catch (error) {
      log.error(`[环境切换] - 保存配置数据异常 - ${String(error)}`);
      return false;
    }
  }

  /** Returns the values without the secrets, which no page gets. */
  private shownRecord(): Values | undefined {
    try {
      const { config } = readRuntimeFile(this.path);
      return { logOpenAll: config.logLevelOpenAll, ...config };
    } catch (error) {
      log.error(`[环境切换] - ${String(error)}`);
      return undefined;
    }
  }
}

export const switchTest = new SwitchTest();
