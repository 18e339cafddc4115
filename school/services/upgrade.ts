// Whether there is a newer client. There is none, unless a test has the school answer with an `offer`.
import { readFileSync } from 'node:fs';
import type { Answer } from '../answers';
import { hosts } from '../names';
import type { Route } from './route';

/** By the school (soundly, weakly, or both), by somebody else under its name, and by nobody. */
export type InstallerName = 'signed' | 'weak' | 'twice' | 'stranger' | 'unsigned';

export const installer = (name: InstallerName): Buffer => readFileSync(`school/installers/${name}.bin`);

/** The certificate of the key with which the school signs its installers. */
export const publisher = (): string => readFileSync('school/installers/publisher.pem', 'utf8');

export const UPGRADE = '/pellamui/switch/upgrade';
export const REPORTED = '/pellamui/switch/reported';
export const INSTALLER = '/installers/korvani.exe';

export function offer(updateInfo: object = {}): Answer {
  const usual = {
    url: `https://${hosts.static}${INSTALLER}`,
    taskId: 31,
    forceUpdate: 0,
    content: '上课更流畅，进入教室更快了-#回放可以下载到电脑里，没有网络也能看-#修复了一些小问题',
  };
  return { body: { errNo: 0, data: { match: 1, updateInfo: { ...usual, ...updateInfo } } } };
}

export const upgrade: readonly Route[] = [
  { method: 'POST', path: UPGRADE, answer: () => ({ body: { errNo: 0, data: { match: 0 } } }) },
  { method: 'POST', path: REPORTED, answer: () => ({ body: { errNo: 0 } }) },
  { host: hosts.static, method: 'GET', path: INSTALLER, answer: () => ({ body: installer('signed') }) },
];
