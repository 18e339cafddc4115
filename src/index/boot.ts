// Starts what the client needs before anything else, and then the client itself.
import { join } from 'node:path';
import { isOn } from '@/common/application/flags';
import { commandLine } from '@/config/commandLine';
import { isCoreLayout, programFolderOf, PROJECT_PATH } from '@/config/layout';
import { readRuntimeFile } from '@/config/runtimeFile';
import { browserHost } from '@/shell/host';

/** Each entry runs the client's set-up in its own way. The host becomes ready only after that. */
type Entry = (setUp: () => Promise<void>) => Promise<void>;

async function start(entry: Entry): Promise<void> {
  const { config } = readRuntimeFile();
  if (config.trust) (await import('./trust')).checkTrust();
  const { makeUserAgent } = await import('@/config/helper');
  const { CORE_DOMAIN } = await import('@/config/coreConfig');
  const isFirst = await browserHost.prepare({
    name: config.appName,
    title: config.appTitle,
    icon: config.icon && join(PROJECT_PATH, 'static', config.icon),
    ground: config.appLaunchColor,
    firstWindow: config.launchWindowSize,
    dataDir: commandLine.data,
    programFolder: programFolderOf(PROJECT_PATH, isCoreLayout),
    headless: commandLine.headless,
    developerTools: isOn(config.opendev) || isOn(config.openBVDevTool),
    browser: process.env.CLIENT_BROWSER || config.browser,
    resolve: config.resolve,
    trust: config.trust,
    ownDomains: CORE_DOMAIN.filter((origin) => URL.canParse(origin)).map((origin) => new URL(origin).hostname),
    userAgent: () => makeUserAgent(config),
    packaged: !isCoreLayout,
  });
  // Another client already runs, and has been told of this start. The store and the logs belong to it.
  if (!isFirst) process.exit(0);
  browserHost.app.quitOnSignals();
  // Modules of the client may read the configuration as soon as they are loaded.
  (await import('@/config/studentAppConfig')).studentAppConfig._bootstrap();
  if (commandLine.control) (await import('./control/channel')).openControl();
  const { APPSetup } = await import('./index');
  const { APPInitLog } = await import('@/logger');
  (await import('./ports')).fillPorts();
  const failed = (error: Error): void => {
    APPInitLog.error('setup', error);
    process.stdout.write(`setup - error: ${error.message}\n`);
    browserHost.app.fail(error);
  };
  await entry(() => APPSetup().catch(failed));
  // The first secure connection needs these certificates. While the browser starts, there is time to read them.
  (await import('@/common/network/transport/trust')).trusted();
  await browserHost.start();
}

export function boot(entry: Entry): void {
  // The program that read the output may have ended. The client runs on without it.
  for (const output of [process.stdout, process.stderr]) output.on('error', () => undefined);

  start(entry).catch((error: Error) => browserHost.app.fail(error));
}
