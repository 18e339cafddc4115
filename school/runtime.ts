import { mkdir, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { hosts, namePatterns, publicHosts } from './names';
import { publisher } from './services/upgrade';

/** Settings of a client that belongs to this school. */
export const settings = {
  appName: 'korvani',
  appId: 'winkorvani',
  appOs: 'win_stu',
  appVersion: '1.0.0',
  appVersionCode: '500',
  appTitle: '柯瓦尼网校',
  appExeName: 'korvani',
  icon: 'icon.png',
  appHost: `https://${hosts.www}`,
  appMainHome: 'home',
  appLaunchUrl: 'krvlaunch/index.html',
  appLaunchColor: '#eaf5f1',
  launchWindowSize: { width: 960, height: 600 },
  winError: 'win_error/index.html',
  appOfflineMainHome: 'common_resource/new-front-win-client/index.html',
  offlineRoom: 'common_resource/mix-room-local/room.html',
  offlineSanliveRoom: 'common_resource/win-client-player',
  goClassroomloading: 'loading/index.html',
  goClassroomloadingVelk: 'loading/velk.html',
  crashData: 'crashData/index.html',
  update: 'update/index.html',
  tips: 0,
  appUrlScheme: 'korvani',
  talvikUrl: `https://${hosts.api}/talvik/modules`,
  talvikAppId: 'pcskyform',
  coreDomain: ['https://korvani.test', 'https://velkina.test'],
  // Only because they are all on this machine: a real school lists single hosts, and none that keeps uploads.
  schoolHosts: ['*.korvani.test', '*.velkina.test'],
  publicHosts,
};

/** Writes runtime.json, and beside it the certificate that it tells the client to trust. */
export async function writeRuntimeFile(
  folder: string,
  school: { port: number; certificate: string },
  extra: Record<string, unknown> = {},
): Promise<string> {
  await mkdir(folder, { recursive: true });
  const trusted = resolve(folder, 'school.pem');
  await writeFile(trusted, school.certificate);
  const record = {
    ...settings,
    resolve: Object.fromEntries(namePatterns.map((name) => [name, `127.0.0.1:${school.port}`])),
    trust: [trusted],
    installerPublishers: [publisher()],
    ...extra,
  };
  const file = join(folder, 'runtime.json');
  await writeFile(file, `${JSON.stringify(record, null, 2)}\n`);
  return file;
}
